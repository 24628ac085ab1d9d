import { maxBy } from 'lodash-es'
import type { Image } from '@/shared/records'
import { useImageStore } from '@/store'
import { decodePath } from './imageAddresses'

/** The image of the vault that a text names by the end of its path: of several, the nearest to the page. */
export function findImageFile(src: string, pagePath?: string | null): Image | null {
  if (/^[a-z]+:/i.test(src)) return null
  const end = `/${decodePath(src).replace(/^(?:\.{0,2}\/)+/, '')}`
  const named = useImageStore().list.filter(({ filepath }) => `/${filepath?.replaceAll('\\', '/')}`.endsWith(end))
  return maxBy(named, ({ filepath }) => sharedLength(filepath ?? '', pagePath ?? '')) ?? null
}

function sharedLength(one: string, other: string): number {
  const end = [...one].findIndex((character, at) => character !== other[at])
  return end < 0 ? one.length : end
}
