import { chunk, difference } from 'lodash-es'
import { clockHeader } from '@/shared/cloud/contract'

/** The name of the cache, which `public/offline.js` knows too. */
const CACHE = 'velnor-offline'

/**
 * Keeps the application's files, so that it starts without a network. Phones and tablets load an open page anew whenever
 * they like.
 */
export async function keepForOffline(): Promise<void> {
  await navigator.serviceWorker.register('/offline.js')
  // Without a network, what is kept stays as it is.
  const answers = await Promise.all([fetchFile('/'), fetchFile('/offline-files.json')]).catch(() => null)
  if (!answers) return
  const [page, list] = answers
  const files = (await list.json()) as string[]

  const cache = await caches.open(CACHE)
  const kept = (await cache.keys()).map(({ url }) => new URL(url).pathname)
  const missing = difference(files, kept)
  // A few files at a time, so that some connections are left for the sync.
  for (const some of chunk(missing, 4)) {
    await Promise.all(some.map(async file => cache.put(file, await fetchFile(file))))
  }
  // The former page is replaced only now that the new one has all that it needs.
  await cache.put('/', page)
  // Windows that are open still load files of the former version, which the server no longer has. They go at a later start.
  if (missing.length > 0) return
  for (const file of difference(kept, files, ['/'])) await cache.delete(file)
}

/** What is kept is never asked for again, so a proxy's "200 OK" in place of the backend's answer does not count. */
async function fetchFile(path: string): Promise<Response> {
  const answer = await fetch(path)
  if (!answer.ok || !answer.headers.has(clockHeader)) throw new Error(`The backend has not answered for ${path}`)
  return answer
}
