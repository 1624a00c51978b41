/** Settings for development. None of them may protect a server that others can reach. */
export const settings = {
  port: Number(process.env['PEER_PORT'] || 4210),
  /** Where developers open the application. */
  appUrl: process.env['APP_URL'] || 'http://localhost:4200',
  /** From this text comes the key pair with which the peer signs its challenges. */
  secret: process.env['PEER_SECRET'] || 'brenthal development peer',
  /** Password of every sample account. */
  password: process.env['PEER_PASSWORD'] || 'brenthal',
  version: '1.8.0',
};
