// `npm run build`: the production build, whose parts are joined into few files: less to send, in fewer requests.
import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import * as icons from 'ionicons/icons';

/**
 * Code that at least so many parts share goes into one file each. What it needs itself is shared by as many: the files
 * depend on each other in one direction only. Joined by size, they would do so in circles, and the application not start.
 */
const SHARED_BY = [30, 15, 6, 3];

let isJoined = false;
process.env.NG_BUILD_OPTIMIZE_CHUNKS = '1';
joinSharedCode();
sendNeededIcons();
process.on('exit', (code) => {
  if (!code && !isJoined)
    console.warn('The code that pages share was not joined: see tools/build.mjs.');
});
process.argv.splice(2, 0, 'build');
await import('../node_modules/@angular/cli/bin/ng.js');

/** The builder has no option for it, and would make a page of a hundred files: each takes a phone its time. */
function joinSharedCode() {
  const loader = createRequire(import.meta.url)(
    '../node_modules/@angular/build/src/utils/load-rolldown.js',
  );
  const { loadRolldown } = loader;
  loader.loadRolldown = async () => {
    const { rolldown } = await loadRolldown();
    return { rolldown: async (input) => joining(await rolldown(input)) };
  };
}

function joining(bundle) {
  const generate = bundle.generate.bind(bundle);
  const shared = SHARED_BY.map((count) => ({ name: `shared-${count}`, minShareCount: count }));
  bundle.generate = ({ codeSplitting, ...output }) => {
    isJoined = true;
    const groups = [
      ...(codeSplitting?.groups ?? []),
      { name: nameOfAlone, debugName: 'alone' },
      ...shared,
    ];
    return generate({ ...output, codeSplitting: { ...codeSplitting, groups } });
  };
  return bundle;
}

/** What is also asked for by itself, as by the frame of the application at start: the first page would get the rest. */
function nameOfAlone(file, modules) {
  const needsNothing = (id) => !modules.getModuleInfo(id).importedIds.length;
  const isAskedForAlone = (id) => {
    const { dynamicImporters, importedIds } = modules.getModuleInfo(id);
    return dynamicImporters.length && importedIds.every(needsNothing);
  };
  const isAlone = needsNothing(file) && modules.getModuleInfo(file).importers.some(isAskedForAlone);
  return isAlone ? file.replace(/\.js$/, '') : null;
}

/** All icons are one file of their package: the first page would get those of all others, too. */
function sendNeededIcons() {
  const bundle = createRequire(import.meta.url)(
    '../node_modules/@angular/build/src/tools/esbuild/application-code-bundle.js',
  );
  const { createBrowserCodeBundleOptions } = bundle;
  bundle.createBrowserCodeBundleOptions = (...args) => {
    const optionsWith = createBrowserCodeBundleOptions(...args);
    return (cache) => {
      const options = optionsWith(cache);
      return { ...options, plugins: [{ name: 'icons', setup: chooseIcons }, ...options.plugins] };
    };
  };
}

/** Each file that names icons gets a module of just those, where each icon is a module, too. */
function chooseIcons(build) {
  const toModule = (namespace, path) => ({ path, namespace, sideEffects: false });
  build.onResolve({ filter: /^ionicons\/icons$/ }, async ({ importer }) => {
    const file = await readFile(importer, 'utf8');
    const names = /{([^}]+)} from 'ionicons\/icons'/.exec(file)?.[1].match(/\w+/g);
    return names && toModule('icons', names.join());
  });
  build.onLoad({ filter: /./, namespace: 'icons' }, ({ path }) => ({
    contents: path.replace(/(\w+),?/g, "export { default as $1 } from '$1';"),
  }));
  build.onResolve({ filter: /./, namespace: 'icons' }, ({ path }) => toModule('icon', path));
  build.onLoad({ filter: /./, namespace: 'icon' }, ({ path }) => ({
    contents: icons[path],
    loader: 'text',
  }));
  // The buttons of the kit bring this element along, and define it first: a second version would be sent for nothing.
  build.onResolve({ filter: /^ionicons\/components\/ion-icon\.js$/ }, ({ kind, resolveDir }) =>
    build.resolve('@ionic/core/components/ion-icon.js', { kind, resolveDir }),
  );
}
