// `npm run android`: builds the application, copies it into android/, and opens that in Android Studio.
import { spawnSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { findNode, giveUp, installPackages, root } from './setup.mjs';

const ENVIRONMENT = 'src/environments/environment.prod.ts';
const CAPACITOR = 'node_modules/@capacitor/cli/bin/capacitor';

installPackages();
const node = findNode();
run('tools/build.mjs');
run(CAPACITOR, 'sync', 'android');

console.log('\nThe application is in android/: press Run in Android Studio to have it on a phone.');
const environment = readFileSync(join(root, ENVIRONMENT), 'utf8');
if (/defaultPeer: null/.test(environment) && /defaultPeers: \[\]/.test(environment)) {
  console.log(
    `${ENVIRONMENT} names no server: at its first start, each phone asks for the address.`,
  );
}
run(CAPACITOR, 'open', 'android');

/** Without a terminal to read from, Capacitor sends its makers no figures of use. */
function run(...args) {
  const { status } = spawnSync(node, args, { cwd: root, stdio: ['ignore', 'inherit', 'inherit'] });
  if (status) giveUp('The application for Android could not be made: the lines above say why.');
}
