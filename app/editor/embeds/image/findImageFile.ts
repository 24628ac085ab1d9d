import { partition } from 'lodash-es'
import { findImageByName, findNamedFile } from '@/shared/pageHtml/patterns'
import type { Document, Image } from '@/shared/records'
import { useImageStore, useVaultStore } from '@/store'

/**
 * The image to which a path in a page leads, such as "photos/lake.png". A path may lack its first folders; if several
 * images match, the one nearest to the page is taken. In vaults without a folder only the name is compared.
 */
export function findImageFile(src: string, page?: Pick<Document, 'id' | 'filepath'> | null): Image | null {
  if (/^[a-z]+:/i.test(src)) return null
  const [files, others] = partition(useImageStore().list, ({ filepath }) => filepath)
  const picture = { by: 'address', target: src, isPicture: true } as const
  const found = findNamedFile(picture, files, page, useVaultStore().active?.filepath)
  return found ?? findImageByName(others, src, page?.id) ?? null
}
