/**
 * The worker that opens the application without network: the stock one, protected from what portals and proxies answer
 * in the server's place. It would take their pages for a reason to delete the application.
 */
const fetchFromNetwork = self.fetch.bind(self);

self.fetch = async (request, options) => {
  const { pathname } = new URL(request.url ?? request, self.location);
  if (pathname.endsWith('/ngsw.json')) return fetchManifest(request, options);
  try {
    const response = await fetchFromNetwork(request, options);
    if (response.ok) return response;
    return (await findInstalled(request)) ?? response;
  } catch (error) {
    const installed = await findInstalled(request);
    if (installed) return installed;
    throw error;
  }
};

/**
 * The list of the application's files. Any other answer counts as no network, for which the stock worker keeps what it
 * has; while it has nothing, it is to give up, so that the next visit installs the application.
 */
async function fetchManifest(request, options) {
  const response = await fetchFromNetwork(request, options).catch(() => undefined);
  const manifest = await response
    ?.clone()
    .json()
    .catch(() => undefined);
  if (response?.ok && manifest?.hashTable) return response;
  const names = await self.caches.keys();
  const isInstalled = names.some((name) => name.includes(':assets:'));
  return new Response(null, { status: isInstalled ? 504 : 404 });
}

/** After an update that was cut off the stock worker asks the network alone, though the version before is still there. */
function findInstalled(request) {
  return self.caches.match(request.mode === 'navigate' ? 'index.html' : request);
}

/**
 * The stock worker notes each page that it opens, and fails the page when a full device doesn't take the note. Files of the
 * application go on failing there: else half an update would count as whole.
 */
const openCache = self.caches.open.bind(self.caches);

self.caches.open = async (name) => {
  const cache = await openCache(name);
  if (!name.endsWith(':db:control')) return cache;
  const put = cache.put.bind(cache);
  cache.put = (request, response) =>
    put(request, response).catch((error) =>
      console.warn('[service-worker] Cannot note a page', error),
    );
  return cache;
};

self.importScripts('ngsw-worker.js');
