import { maxBy, partition } from 'lodash-es'
import { decodePath, findImageByName } from '@/shared/pageHtml/patterns'
import type { Document, Image } from '@/shared/records'
import { useImageStore } from '@/store'

/**
 * The image of the vault that a text names by the end of its path: of several, the nearest to the page. Where the vault
 * has no folder, the name has to do.
 */
export function findImageFile(src: string, page?: Pick<Document, 'id' | 'filepath'> | null): Image | null {
  if (/^[a-z]+:/i.test(src)) return null
  const end = `/${decodePath(src).replace(/^(?:\.{0,2}\/)+/, '')}`
  const [files, others] = partition(useImageStore().list, ({ filepath }) => filepath)
  const named = files.filter(({ filepath }) => `/${filepath!.replaceAll('\\', '/')}`.endsWith(end))
  const nearest = maxBy(named, ({ filepath }) => sharedLength(filepath!, page?.filepath ?? ''))
  return nearest ?? findImageByName(others, src, page?.id) ?? null
}

function sharedLength(one: string, other: string): number {
  const end = [...one].findIndex((character, at) => character !== other[at])
  return end < 0 ? one.length : end
}
