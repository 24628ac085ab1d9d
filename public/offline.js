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
  else if (searchParams.has('dataStamp')) event.respondWith(ask(request))
  else if (request.mode === 'navigate' && /^\/(?:$|mobile|auth)/.test(pathname)) event.respondWith(page(request))
})

/** Their names change with their content. */
async function file(request) {
  return (await caches.match(request, { ignoreVary: true })) ?? fetch(request)
}

/** Whatever the server answers, a redirect or a refusal too, unless it is down or the network is too weak. */
async function page(request) {
  const kept = await caches.match('/', { ignoreVary: true })
  if (!kept) return fetch(request)
  const fetched = ask(request).then(
    response => (response.status < 500 ? response : kept),
    () => kept,
  )
  return Promise.race([fetched, new Promise(resolve => setTimeout(resolve, LONGEST_WAIT, kept))])
}

/** A browser can keep for good what a proxy has refused for a moment. So it asks once more, past all that it has kept. */
async function ask(request) {
  const answer = await fetch(request)
  if (answer.ok) return answer
  const { url, headers } = request
  const latest = await fetch(url, { headers, cache: 'reload', redirect: 'manual' }).catch(() => answer)
  return latest.ok ? latest : answer
}
