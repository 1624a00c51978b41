// `npm run build`: the production build, whose parts are joined into few files: less to send, in fewer requests.
process.env.NG_BUILD_OPTIMIZE_CHUNKS = '1';
process.argv.splice(2, 0, 'build');
await import('../node_modules/@angular/cli/bin/ng.js');
