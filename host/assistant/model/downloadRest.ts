import { mkdir, open, rm, stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { ProgressReporter } from './ProgressReporter'

/** A download broke off, and the next try can go on from what has arrived. */
export class BrokenOff extends Error {}

/** Downloads what is missing of the file at the address. It returns only when every byte is there. */
export async function downloadRest(
  url: string,
  path: string,
  reporter: ProgressReporter,
  signal: AbortSignal,
): Promise<void> {
  const size = await getDownloadedSize(path)
  const response = await fetch(url, {
    // The range counts the bytes as they are sent, so the server must not compress them.
    headers: { 'Accept-Encoding': 'identity', 'Cache-Control': 'no-store', Range: `bytes=${size}-` },
    signal,
  })
  const [, first, length] = /^bytes (?:(\d+)-\d+|\*)\/(\d+)$/.exec(response.headers.get('content-range') ?? '') ?? []
  if (response.status === 416 && size > 0 && Number(length) === size) return

  const isWhole = response.status === 200
  const isRest = response.status === 206 && Number(first) === size
  if (!response.body || (!isWhole && !isRest)) {
    await response.body?.cancel()
    if (size === 0 || ![206, 416].includes(response.status)) throw new Error(`The storage answered ${response.status}`)
    // What was downloaded earlier is no beginning of the file that lies there now. So the download starts anew.
    await rm(path)
    return downloadRest(url, path, reporter, signal)
  }

  const total = Number(isWhole ? response.headers.get('content-length') : length)
  if (!total) {
    await response.body.cancel()
    throw new Error('The storage does not tell the length of the file')
  }
  reporter.initialize(isWhole ? 0 : size, total)
  await write(response.body, path, isWhole ? 'w' : 'a', reporter)
  if ((await getDownloadedSize(path)) !== total) throw new BrokenOff('The file has not its full length')
}

async function write(
  body: AsyncIterable<Uint8Array>,
  path: string,
  flags: string,
  reporter: ProgressReporter,
): Promise<void> {
  await mkdir(dirname(path), { recursive: true })
  const file = await open(path, flags)
  try {
    for await (const chunk of body) {
      await file.appendFile(chunk)
      reporter.progress(chunk.length)
    }
    await file.sync()
  } catch (cause) {
    throw new BrokenOff('The download broke off', { cause })
  } finally {
    await file.close()
  }
}

async function getDownloadedSize(path: string): Promise<number> {
  return (await stat(path).catch(() => null))?.size ?? 0
}
