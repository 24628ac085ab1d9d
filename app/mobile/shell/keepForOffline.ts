import { chunk, difference } from 'lodash-es'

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
  // A few at a time, which leaves connections to the sync.
  for (const some of chunk(difference(files, kept), 4)) await cache.addAll(some)
  // The former page goes only when the new one has all that it needs.
  await cache.put('/', page)
  // A window that started from the former page still loads its files, which the server has no more.
  if (!files.includes(new URL(import.meta.url).pathname)) return
  for (const file of difference(kept, files, ['/'])) await cache.delete(file)
}
