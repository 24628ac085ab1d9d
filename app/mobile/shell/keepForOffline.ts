/** `public/offline.js` reads from it. */
const CACHE = 'velnor-offline'

/** A phone's browser loads a page anew whenever it likes, also where there is no network. */
export async function keepForOffline(): Promise<void> {
  await navigator.serviceWorker.register('/offline.js')
  // Without a network, what is kept stays as it is.
  const answers = await Promise.all([fetch('/'), fetch('/offline-files.json')]).catch(() => null)
  if (!answers?.every(({ ok }) => ok)) return
  const [page, list] = answers
  const files = (await list.json()) as string[]

  const cache = await caches.open(CACHE)
  const kept = (await cache.keys()).map(({ url }) => new URL(url).pathname)
  // One by one, which leaves the network to the sync.
  for (const file of files.filter(path => !kept.includes(path))) await cache.add(file)
  // The former page goes only when the new one has all that it needs.
  await cache.put('/', page)
  for (const file of kept.filter(path => path !== '/' && !files.includes(path))) await cache.delete(file)
}
