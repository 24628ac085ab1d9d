import { stringHash } from '@/shared/stringHash'
import { BrowserStorage } from '@/storage/AppStorage'

export interface Size {
  width: number
  height: number
}

const KEY = 'embed-sizes'
const MOST = 1000

const storage = new BrowserStorage()
let kept: Map<number, Size> | undefined

/**
 * The size that an image or diagram had when it was last shown on this device. It is drawn later than the text, and
 * without this the text below would jump.
 */
export function keptSize(content: string): Size | undefined {
  return sizes().get(stringHash(content))
}

export function keepSize(content: string, { width, height }: Size): void {
  const before = keptSize(content)
  if (!width || !height || (before?.width === width && before.height === height)) return
  const hash = stringHash(content)
  sizes().delete(hash)
  sizes().set(hash, { width, height })
  storage.set(KEY, [...sizes()].slice(-MOST))
}

function sizes(): Map<number, Size> {
  return (kept ??= new Map(storage.get(KEY) as [number, Size][] | null))
}
