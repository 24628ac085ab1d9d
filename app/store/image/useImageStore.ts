import { defineStore } from 'pinia'
import { computed } from 'vue'
import type { Image } from '@/shared/records'
import { lookup } from '../records/getters'

/** A picked, dropped or pasted file that is to become an image of a page. */
export interface NewImage {
  id: string
  entityType: 'documents'
  entityId: string
  data: Blob
  folderId?: string | null
  name?: string
  ext?: string
}

/** The images and attachments of the active vault's pages. */
export const useImageStore = defineStore('image', () => {
  const pending = (..._: unknown[]): never => {
    throw new Error('The images are not there yet')
  }

  const byId = (id: string): Image | null => pending(id)
  const bySrc = (address: string): Image | null => pending(address)

  /** The record is found under its id once the bytes are stored. */
  const update = (image: NewImage): Promise<void> => pending(image)
  const refresh = (): Promise<void> => pending()
  const clear = (): void => pending()
  const indexedDBUpdate = (images: unknown): void => pending(images)
  const indexedDBDelete = (ids: string | string[]): void => pending(ids)

  return {
    byId: lookup(byId),
    bySrc: lookup(bySrc),
    list: computed((): readonly Image[] => pending()),
    update,
    refresh,
    clear,
    indexedDBUpdate,
    indexedDBDelete,
  }
})
