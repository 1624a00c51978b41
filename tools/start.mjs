// `npm start`: the development peer and the application, ready to use.
import { spawn } from 'node:child_process';
import { createServer } from 'node:net';
import { join } from 'node:path';
import { giveUp, installPackages, root } from './setup.mjs';

const APP_PORT = 4200;
const PEER_PORT = 4210;

installPackages();
for (const port of [APP_PORT, PEER_PORT]) {
  if (!(await isFree(port)))
    giveUp(`Port ${port} is in use: end the program that holds it, then start again.`);
}

const children = [];
process.on('exit', () => children.forEach((child) => child.kill()));
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => process.exit(0));

// The data file and other options of the peer can be given: npm start -- --fresh
run('The development peer', [
  '--import',
  'tsx',
  'peer/main.ts',
  '--port',
  PEER_PORT,
  ...process.argv.slice(2),
]);
run('The application', ['node_modules/@angular/cli/bin/ng.js', 'serve', '--port', APP_PORT]);

await answers(`http://localhost:${PEER_PORT}/api/node/info`);
await answers(`http://localhost:${APP_PORT}/`);
console.log(`\nBrenthal is open at http://localhost:${APP_PORT} (Ctrl+C ends it). Log in as:`);
const { sampleAccounts } = await import(join(root, 'tools/sample-accounts.mjs'));
for (const { email, password, profile } of sampleAccounts) {
  console.log(`  ${profile.padEnd(11)} ${email.padEnd(24)} ${password}`);
}

function run(name, args) {
  const child = spawn(process.execPath, args.map(String), {
    cwd: root,
    stdio: ['ignore', 'inherit', 'inherit'],
  });
  child.on('exit', (code) => giveUp(`${name} has ended (${code}): its last lines above say why.`));
  children.push(child);
}

function isFree(port) {
  return new Promise((resolve) => {
    const server = createServer()
      .once('error', () => resolve(false))
      .once('listening', () => server.close(() => resolve(true)))
      .listen(port, 'localhost');
  });
}

async function answers(url) {
  for (;;) {
    const response = await fetch(url).catch(() => undefined);
    if (response?.ok) return;
    await new Promise((resolve) => setTimeout(resolve, 300));
  }
}
