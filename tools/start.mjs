// `npm start`: the development peer and the application, ready to use.
import { spawn } from 'node:child_process';
import { existsSync, watch } from 'node:fs';
import { createServer } from 'node:net';
import { join } from 'node:path';
import { findNode, giveUp, installPackages, root } from './setup.mjs';

const APP_PORT = 4200;
const PEER_PORT = 4210;

installPackages();
const node = findNode();
for (const port of [APP_PORT, PEER_PORT]) {
  if (!(await isFree(port)))
    giveUp(`Port ${port} is in use: end the program that holds it, then start again.`);
}

const children = [];
process.on('exit', () => children.forEach((child) => child.kill()));
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => process.exit(0));

console.log('Starting the development peer…');
// Options of the peer can be given: npm start -- --fresh
const peer = run(
  'The development peer',
  ['--import', 'tsx', 'peer/main.ts', '--port', PEER_PORT, ...process.argv.slice(2)],
  'pipe',
);
const { accounts, rights, password } = await firstAnswer(peer);
console.log('Building the application, which takes a minute or two…');
const hasOwnAccount = existsSync(join(root, 'src/environments/development-account.ts'));
run('The application', [
  'node_modules/@angular/cli/bin/ng.js',
  'serve',
  ...['--port', APP_PORT],
  ...['--configuration', hasOwnAccount ? 'own-account' : 'development'],
]);
// A text that is changed shows once the page is loaded anew.
watch(join(root, 'src/assets/i18n'), { recursive: true }, () =>
  spawn(node, ['tools/texts.mjs'], { cwd: root, stdio: 'inherit' }),
);
await answers(`http://localhost:${APP_PORT}/`);

console.log(`\nBrenthal is open at http://localhost:${APP_PORT} (Ctrl+C ends it).`);
console.log(`Log in with the password "${password}" as one of:`);
accounts.forEach((email, index) => console.log(`  ${email.padEnd(24)}${rights[index]}`));

function run(name, args, output = 'inherit') {
  const child = spawn(node, args.map(String), {
    cwd: root,
    stdio: ['ignore', output, 'inherit'],
  });
  child.on('exit', (code) => giveUp(`${name} has ended (${code}): its last lines above say why.`));
  children.push(child);
  return child;
}

/** The peer says in its first line, in JSON, where it listens and who may log in. */
async function firstAnswer(child) {
  let output = '';
  for await (const data of child.stdout) {
    output += data;
    if (output.includes('\n')) break;
  }
  return JSON.parse(output.split('\n')[0]);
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
