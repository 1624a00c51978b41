/*
 * Starts the peer with the options of the command line, prints its address and the sample accounts
 * as one line of JSON, and closes it on a signal.
 */
import { parseArgs } from 'node:util';
import { SAMPLE_ACCOUNTS } from './sample/persons';
import { startPeer } from './server';
import { settings } from './settings';

const { values } = parseArgs({
  options: {
    port: { type: 'string', default: String(settings.port) },
    data: { type: 'string', default: 'data/peer.sqlite' },
    fresh: { type: 'boolean' },
    large: { type: 'boolean' },
    app: { type: 'string' },
    test: { type: 'boolean' },
  },
});

/**
 * parseArgs gives the port as text, so the converted number must follow the spread to replace it.
 */
const { url, close } = await startPeer({ ...values, port: Number(values.port) }).catch((error) => {
  const isTaken = error.code === 'EADDRINUSE';
  console.error(isTaken ? `Port ${values.port} is taken: choose another with --port` : error);
  process.exit(1);
});
console.log(
  JSON.stringify({
    url,
    accounts: Object.keys(SAMPLE_ACCOUNTS),
    rights: Object.values(SAMPLE_ACCOUNTS),
    password: settings.password,
  }),
);
// The process exits only after close has finished.
for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => void close().then(() => process.exit(0)));
}
