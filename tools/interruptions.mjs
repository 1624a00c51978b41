// `npm run interruptions`: cuts the application off at random, and compares the server with what was told to be saved.
import { spawnSync } from 'node:child_process';
import { findNode, giveUp, installBrowser, installPackages, root } from './setup.mjs';

installPackages();
const node = findNode();
const env = { ...process.env, CHROMIUM_PATH: installBrowser() };
const run = (stdio, ...args) => spawnSync(node, args, { cwd: root, env, stdio, encoding: 'utf8' });

run('ignore', 'tools/texts.mjs');
const ng = 'node_modules/@angular/cli/bin/ng.js';
const build = run('pipe', ng, 'build', '--configuration=production,interruptions');
if (build.status) giveUp(`${build.stdout}${build.stderr}\nThe application could not be built.`);
const options = process.argv.slice(2);
process.exit(run('inherit', '--import', 'tsx', 'interruptions/run.ts', ...options).status ?? 1);
