// `npm run build`: the production build, whose parts are joined into few files: less to send, in fewer requests.
import { createRequire } from 'node:module';

/**
 * Code that at least so many parts share goes into one file each. What it needs itself is shared by as many: the files
 * depend on each other in one direction only. Joined by size, they would do so in circles, and the application not start.
 */
const SHARED_BY = [30, 15, 6, 3];

let isJoined = false;
process.env.NG_BUILD_OPTIMIZE_CHUNKS = '1';
joinSharedCode();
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
