// Installs what is missing, with nothing but Node itself: the newer one that the build needs, too.
import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = fileURLToPath(new URL('..', import.meta.url));
const OLDEST_NODE = [20, 19];
/** The oldest of each line that the framework runs on; all later lines do. */
const NODE_OF_BUILD = { 22: 23, 24: 15 };
const [major, minor] = process.versions.node.split('.').map(Number);

/** Ends the command with one line that says what to do. */
export function giveUp(advice) {
  console.error(`\n${advice}`);
  process.exit(1);
}

/** The Node that runs the tools: the computer's own if it is new enough, else that of the packages. */
export function findNode() {
  if (major >= 26 || minor >= NODE_OF_BUILD[major]) return process.execPath;
  const name = process.platform === 'win32' ? 'node.exe' : 'node';
  const node = join(root, 'node_modules/node/bin', name);
  if (existsSync(node)) return node;
  return giveUp('Node 24 did not come with the packages: install it yourself, then start again.');
}

export function installPackages() {
  if (major < OLDEST_NODE[0] || (major === OLDEST_NODE[0] && minor < OLDEST_NODE[1])) {
    giveUp(
      `Node ${process.versions.node} is too old: install Node ${OLDEST_NODE.join('.')} or newer.`,
    );
  }
  if (packagesAreCurrent()) return;
  console.log('Installing packages…');
  const { status } = spawnSync('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  if (status !== 0)
    giveUp('The packages could not be installed: check the network, then run `npm ci`.');
}

/** npm notes in node_modules what it installed there. */
function packagesAreCurrent() {
  const installed = join(root, 'node_modules/.package-lock.json');
  if (!existsSync(installed)) return false;
  const read = (file) => JSON.parse(readFileSync(file, 'utf8')).packages;
  const there = read(installed);
  return Object.entries(read(join(root, 'package-lock.json'))).every(
    ([path, { version, optional }]) => !path || optional || there[path]?.version === version,
  );
}

/** The full path of a Chromium: the setting CHROMIUM_PATH, the PATH, Debian's package, or the test library's own. */
export function installBrowser() {
  const found = process.env.CHROMIUM_PATH || findOnPath();
  if (found) return found;
  console.log('Installing Chromium…');
  if (existsSync('/etc/debian_version') && process.getuid?.() === 0) {
    spawnSync('apt-get', ['update'], { stdio: 'ignore' });
    spawnSync('apt-get', ['install', '-y', 'chromium'], { stdio: 'ignore' });
  }
  return findOnPath() || ownBrowserOfTestLibrary();
}

function findOnPath() {
  return ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']
    .flatMap((name) =>
      (process.env.PATH ?? '').split(delimiter).map((folder) => join(folder, name)),
    )
    .find((path) => existsSync(path));
}

function ownBrowserOfTestLibrary() {
  const cli = join(root, 'node_modules/@playwright/test/cli.js');
  spawnSync(findNode(), [cli, 'install', 'chromium'], { cwd: root, stdio: 'inherit' });
  const script = "import('@playwright/test').then((p) => console.log(p.chromium.executablePath()))";
  const path = execFileSync(findNode(), ['-e', script], {
    cwd: root,
    encoding: 'utf8',
  }).trim();
  if (!existsSync(path))
    giveUp('No Chromium found: install one, or set CHROMIUM_PATH to its full path.');
  return path;
}
