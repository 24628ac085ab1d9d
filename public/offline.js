/* global self, caches, fetch, URL, setTimeout */

// The service worker of browsers. It only reads: the window fills the cache, and keeps it current.

const LONGEST_WAIT = 3000

self.addEventListener('install', () => self.skipWaiting())
self.addEventListener('activate', event => event.waitUntil(self.clients.claim()))

self.addEventListener('fetch', event => {
  const { request } = event
  const { origin, pathname, searchParams } = new URL(request.url)
  if (origin !== self.origin) return
  if (pathname.startsWith('/assets/')) event.respondWith(file(request))
  // A picture that the browser may keep. Safari looks for what it has kept only when the request is made here.
  else if (searchParams.has('dataStamp')) event.respondWith(picture(request))
  else if (request.mode === 'navigate' && /^\/(?:$|mobile|auth)/.test(pathname)) event.respondWith(page(request))
})

/** Their names change with their content. */
async function file(request) {
  return (await caches.match(request, { ignoreVary: true })) ?? fetch(request)
}

/**
 * Whatever the server answers, a redirect or a refusal too, unless it is down or the network is too weak. The browser is not
 * asked for what it has kept: that can be what a proxy has refused for a moment.
 */
async function page(request) {
  const kept = await caches.match('/', { ignoreVary: true })
  if (!kept) return fetch(request)
  const { url, headers } = request
  const fetched = fetch(url, { headers, cache: 'reload', redirect: 'manual' }).then(
    response => (response.status < 500 ? response : kept),
    () => kept,
  )
  return Promise.race([fetched, new Promise(resolve => setTimeout(resolve, LONGEST_WAIT, kept))])
}

/** The browser keeps for good also what a proxy has refused for a moment, so only a picture counts. */
async function picture(request) {
  const answer = await fetch(request).catch(() => null)
  return answer?.ok ? answer : fetch(request, { cache: 'reload' })
}
