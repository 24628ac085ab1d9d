import { computed, ref, watch } from 'vue'
import { toImageDataUrl } from '@/shared/bytes'
import type { AppServices } from '@/services'
import { longestTransfer } from '@/shared/cloud/contract'
import { CloudOperation, DatabaseOperation, ServiceKey } from '@/shared/constants'
import { imageToShow } from '@/shared/drawings'
import type { Image } from '@/shared/records'
import { useDocumentStore, useImageStore, useUserStore, useVaultStore } from '@/store'
import {
  addressAsOf,
  cloudImageAddress,
  localFileAddress,
  mayBackendSee,
  outsideImageAddress,
  writtenImageAddress,
} from './imageAddresses'

const TOKEN_GRACE = 5000
/** Milliseconds before each further attempt. */
const PAUSES = [1000, 3000, 10_000, 30_000, 60_000]

interface ShownImage {
  node: { attrs: Record<string, unknown> }
  context: { services: AppServices; documentId: string | null }
}

/**
 * Finds the address from which an image of a page can be loaded. The image may be a file of the vault, lie in the cloud
 * (possibly encrypted), be on its way there, or belong to another web site.
 */
export function useImageSource(props: ShownImage) {
  const { config, serviceRegistry } = props.context.services
  const [vaults, images, account] = [useVaultStore(), useImageStore(), useUserStore()]
  const attributes = computed(() => props.node.attrs as Record<'id' | 'src' | 'data', string | null>)
  const record = computed(() => (attributes.value.id ? images.byId(attributes.value.id) : null))
  const src = ref('')

  /**
   * The token is part of the address, so a new one would load the image again. It is only exchanged if the old one is
   * invalid.
   */
  const accessToken = ref(account.credentials?.accessToken)
  const hasInvalidToken = ref(refreshExpiredToken())
  watch(
    () => account.credentials,
    credentials => {
      if (hasInvalidToken.value || !src.value.startsWith('http')) accessToken.value = credentials?.accessToken
      hasInvalidToken.value = false
    },
  )

  function refreshExpiredToken(): boolean {
    const { user, credentials } = account
    if (vaults.active?.type === 'local' || !user || !credentials?.expiresAt) return false
    if (Date.now() - new Date(credentials.expiresAt).getTime() <= TOKEN_GRACE) return false
    serviceRegistry.emit(ServiceKey.CLOUD, CloudOperation.REFRESH_CREDENTIALS, { userId: user.id, credentials })
    return true
  }

  /** An address, or the record of an image whose bytes only the database can read. */
  const source = computed((): string | Image => {
    const image = record.value
    const vault = vaults.active
    if (vault?.filepath && image?.filepath && image.isOnDisk)
      return addressAsOf(image.updatedAt, localFileAddress(image.filepath, config))
    if (vault?.type === 'remote' && image?.remoteUri) {
      // The image of a page that was just published is readable on this device, but its decrypted copy may not be in
      // the cloud yet.
      if (image.encrypted || image.encryptionKey || image.hasSealedBytes) return image
      return addressAsOf(image.updatedAt, cloudImageAddress(image.remoteUri, accessToken.value, config.baseUrl))
    }
    if (image?.data?.startsWith('data:')) return image.data
    // The bytes are only on this device so far.
    if (image) return image

    const { data, src: written } = attributes.value
    const { documentId } = props.context
    return (
      data ?? writtenImageAddress(written ?? '', documentId && useDocumentStore().byId(documentId)?.filepath, config)
    )
  })

  async function retrieveEncryptedImage(entity: Image): Promise<string> {
    const { vaultId, ext } = entity
    const request = { payload: { vaultId, entity }, callerContext: 'ImageComponent retrieveEncryptedImage' }
    try {
      const bytes = await serviceRegistry.invoke(
        ServiceKey.DATABASE,
        DatabaseOperation.RETRIEVE_DECRYPTED_IMAGE,
        request,
        longestTransfer,
      )
      return typeof bytes === 'string' && bytes ? toImageDataUrl(bytes, ext || 'png') : ''
    } catch (error) {
      console.error(`Image ${entity.id} could not be read`, error)
      return ''
    }
  }

  let shownId: string | null = null

  /**
   * Shows the image. The former one stays until the new one has loaded, so that nothing flickers. An image that the
   * cloud does not have yet is tried again after a pause.
   */
  async function show(next: string | Image, isOutdated: () => boolean): Promise<void> {
    const { id } = attributes.value
    for (const pause of PAUSES) {
      const token = mayBackendSee(config, account.user) ? accessToken.value : undefined
      const address = imageToShow(
        typeof next === 'string'
          ? outsideImageAddress(next, config.baseUrl, { token })
          : await retrieveEncryptedImage(next),
      )
      if (isOutdated()) return
      if (!src.value || shownId !== id) src.value = address
      shownId = id

      const mayBeOnItsWay = record.value?.remoteUri && vaults.active?.type === 'remote'
      if (!mayBeOnItsWay || (await canBeDrawn(address))) {
        if (!isOutdated()) src.value = address
        return
      }
      if (isOutdated()) return
      if (src.value === address) src.value = ''
      await new Promise(resolve => setTimeout(resolve, pause))
      if (isOutdated()) return
    }
  }

  watch(
    source,
    (next, _previous, onCleanup) => {
      let outdated = false
      onCleanup(() => (outdated = true))
      void show(next, () => outdated)
    },
    { immediate: true },
  )

  return { src, isLoading: computed(() => props.node.attrs.loading === true && !record.value) }
}

function canBeDrawn(address: string): Promise<boolean> {
  if (!address.startsWith('http')) return Promise.resolve(address !== '')
  return new Promise(resolve => {
    const image = new Image()
    image.onload = () => resolve(true)
    image.onerror = () => resolve(false)
    image.src = address
  })
}
