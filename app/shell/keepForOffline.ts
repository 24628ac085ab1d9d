import { chunk, difference } from 'lodash-es'

/** The name of the cache, which `public/offline.js` knows too. */
const CACHE = 'velnor-offline'

/**
 * Keeps the application's files, so that it starts without a network. Phones and tablets load an open page anew whenever
 * they like.
 */
export async function keepForOffline(): Promise<void> {
  await navigator.serviceWorker.register('/offline.js')
  // Without a network, what is kept stays as it is.
  const answers = await Promise.all([fetch('/'), fetch('/offline-files.json')]).catch(() => null)
  if (!answers?.every(({ ok }) => ok)) return
  const [page, list] = answers
  const files = (await list.json()) as string[]

  const cache = await caches.open(CACHE)
  const kept = (await cache.keys()).map(({ url }) => new URL(url).pathname)
  // A few files at a time, so that some connections are left for the sync.
  for (const some of chunk(difference(files, kept), 4)) await cache.addAll(some)
  // The former page is replaced only now that the new one has all that it needs.
  await cache.put('/', page)
  // This window may have started from the former page, and still load files of it that the server no longer has.
  if (!files.includes(new URL(import.meta.url).pathname)) return
  for (const file of difference(kept, files, ['/'])) await cache.delete(file)
}
