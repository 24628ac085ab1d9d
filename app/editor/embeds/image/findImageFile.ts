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
  const findBy = (by: 'address' | 'name') =>
    findNamedFile({ by, target: src, isPicture: true }, files, page, useVaultStore().active?.filepath)
  // In `![[bay #1.png]]` the "#" belongs to the name.
  return findBy('address') ?? findBy('name') ?? findImageByName(others, src, page?.id) ?? null
}
