// `npm run bench`: figures of speed and size, each against a limit. A figure beyond its limit makes it fail.
import { spawnSync } from 'node:child_process';
import { findNode, giveUp, installBrowser, installPackages, root } from './setup.mjs';

installPackages();
const node = findNode();
const env = { ...process.env, CHROMIUM_PATH: installBrowser() };
const ng = 'node_modules/@angular/cli/bin/ng.js';

run('pipe', ['tools/texts.mjs']);
run('pipe', ['tools/build.mjs']);
run('pipe', [ng, 'build', '--configuration=production,bench']);
process.exit(run('inherit', ['--import', 'tsx', 'bench/run.ts'], true));

function run(output, args, mayFail = false) {
  const { status, stdout, stderr } = spawnSync(node, args, {
    cwd: root,
    env,
    stdio: ['ignore', output, output],
    encoding: 'utf8',
  });
  if (status && !mayFail) giveUp(`${stdout}${stderr}\nThe application could not be built.`);
  return status ?? 1;
}
