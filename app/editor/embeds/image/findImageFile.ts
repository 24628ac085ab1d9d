import { findMeantPicture } from '@/shared/pageHtml/patterns'
import type { Document, Image } from '@/shared/records'
import { useImageStore, useVaultStore } from '@/store'

/** The image to which a path in a page leads, such as "photos/lake.png". */
export function findImageFile(src: string, page?: Pick<Document, 'id' | 'filepath'> | null): Image | null {
  return findMeantPicture(src, useImageStore().list, page, useVaultStore().active?.filepath) ?? null
}
