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
 * What is drawn or loaded comes after the page's text. The size that it had on this device the last time keeps the text
 * below it in its place.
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
