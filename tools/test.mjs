// `npm test`: lint, types, unit tests, production build and browser tests. The last line sums up all of them.
import { spawn } from 'node:child_process';
import { findNode, installBrowser, installPackages, root } from './setup.mjs';

const ng = 'node_modules/@angular/cli/bin/ng.js';
const total = { passed: 0, failed: 0 };

installPackages();
const node = findNode();
const env = {
  ...process.env,
  CHROMIUM_PATH: installBrowser(),
  NO_COLOR: '1',
  FORCE_COLOR: undefined,
};

// These run side by side, so each shows what it printed when it has ended; the later ones report as they go.
await Promise.all([
  step('Lint', ['node_modules/eslint/bin/eslint.js', '.']),
  step('Formatting', ['node_modules/prettier/bin/prettier.cjs', '--check', '.']),
  step('Types', ['node_modules/typescript/bin/tsc', '-p', 'tsconfig.node.json']),
  tests('Tests of the development peer', [
    'node_modules/vitest/vitest.mjs',
    'run',
    '--config',
    'peer/vitest.config.ts',
  ]),
]);
await tests('Unit tests', [ng, 'test', '--watch=false'], true);
if (await step('Production build', ['tools/build.mjs'], true)) {
  await tests('Browser tests', ['node_modules/@playwright/test/cli.js', 'test'], true);
}

console.log(`\n${total.passed} passed, ${total.failed} failed`);
process.exit(total.failed ? 1 : 0);

/** A step without tests counts only when it fails. */
async function step(name, args, isAlone) {
  const { code } = await run(name, args, isAlone);
  if (code !== 0) total.failed++;
  return code === 0;
}

async function tests(name, args, isAlone) {
  const { code, output } = await run(name, args, isAlone);
  const passed = count(output, 'passed') + count(output, 'flaky');
  const failed = count(output, 'failed');
  total.passed += passed;
  total.failed += failed || (code !== 0 || !passed ? 1 : 0);
}

/** Reads "Tests  1 failed | 12 passed (13)" as well as lines of their own, "12 passed (3.4s)". */
function count(output, word) {
  const lines = output.split('\n');
  const summary = lines.filter((line) => /^\s*Tests\s/.test(line));
  return (summary.length ? summary : lines.filter((line) => /^\s*\d+ \w+( \(.*\))?$/.test(line)))
    .map((line) => Number(new RegExp(`(\\d+) ${word}`).exec(line)?.[1] ?? 0))
    .reduce((sum, n) => sum + n, 0);
}

function run(name, args, isAlone = false) {
  const started = Date.now();
  console.log(`${isAlone ? '\n' : ''}== ${name}…`);
  return new Promise((resolve) => {
    let output = '';
    const child = spawn(node, args, {
      cwd: root,
      env,
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    for (const stream of [child.stdout, child.stderr]) {
      stream.on('data', (data) => {
        output += data;
        if (isAlone) process.stdout.write(data);
      });
    }
    child.on('close', (code) => {
      const seconds = Math.round((Date.now() - started) / 1000);
      const result = `${name}: ${code === 0 ? 'done' : 'FAILED'} (${seconds} s)`;
      console.log(isAlone ? `== ${result}` : `\n== ${result}\n${output.trim()}`);
      resolve({ code, output });
    });
  });
}
