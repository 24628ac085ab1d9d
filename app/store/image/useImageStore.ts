import { defineStore } from 'pinia'
import { computed } from 'vue'
import { useServices } from '@/services'
import { findCloudPicture } from '@/shared/cloud/cloudPictures'
import type { Image, Vault } from '@/shared/records'
import { createTurns } from '@/shared/timing'
import { lookup } from '../records/getters'
import { RecordIndex } from '../records/RecordIndex'
import { useVaultTable } from '../records/vaultTable'
import { useKnownVaults } from '../vault/useKnownVaults'
import { saveImageData, saveImageFile, type NewImage } from './saveImage'

export type { NewImage } from './saveImage'

/** The images and attachments of the open vault's pages. */
export const useImageStore = defineStore('image', () => {
  const services = useServices()
  const table = useVaultTable<Image>('images')
  /**
   * Images that become files are saved one after another. Two that are both named "photo.png" would otherwise be given
   * the same free path.
   */
  const inTurn = createTurns()
  let runningSaves = 0
  const addressIndex = new RecordIndex(table.rows, image => [image.filepath, image.remoteUri].filter(Boolean))

  function byId(id: string): Image | null {
    return table.rows.get(id)
  }
  function bySrc(address: string): Image | null {
    return byId(findCloudPicture(address)?.id ?? '') ?? addressIndex.first(address)
  }

  /**
   * The record is found under its id once the bytes are stored. A call fetches the image when it is its turn, since not
   * all of them may fit into memory. What only the database keeps is handed to it at once: a phone can end the window at
   * any moment, and a photo that was just taken is nowhere else.
   */
  async function update(image: NewImage | (() => Promise<NewImage>)): Promise<void> {
    const vault = useKnownVaults().active
    if (!vault) return
    runningSaves++
    try {
      const save = async () => saveIn(vault, typeof image === 'function' ? await image() : image)
      const isHandedOver = typeof image !== 'function' && !vault.filepath
      await (isHandedOver ? save() : inTurn(save))
    } finally {
      runningSaves--
    }
  }

  async function saveIn(vault: Vault, { data, name = 'unknown', ext = 'png', ...image }: NewImage): Promise<void> {
    const record = { ...image, vaultId: vault.id, name, ext }
    const isFile = vault.type === 'local' && vault.filepath && window.devicedriver
    const saved = await (isFile ? saveImageFile(services, record, data) : saveImageData(services, record, data))
    if (useKnownVaults().activeVaultId === vault.id) table.rows.merge(saved)
  }

  return {
    byId: lookup(byId),
    bySrc: lookup(bySrc),
    list: computed((): readonly Image[] => table.rows.list),
    isLoaded: table.isLoaded,
    update,
    /** False while the bytes of an image are on their way to the vault. */
    isSaved: lookup((): boolean => runningSaves === 0),
    refresh: table.refresh,
    clear: table.clear,
    indexedDBUpdate: table.indexedDBUpdate,
    indexedDBDelete: table.indexedDBDelete,
  }
})
