import { maxBy, partition } from 'lodash-es'
import { decodePath, findImageByName } from '@/shared/pageHtml/patterns'
import type { Document, Image } from '@/shared/records'
import { useImageStore } from '@/store'

/**
 * The image to which a path in a page leads, such as "photos/lake.png". A path may lack its first folders; if several
 * images match, the one nearest to the page is taken. In vaults without a folder only the name is compared.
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
