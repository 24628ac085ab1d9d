import { computed, onScopeDispose, ref, watch } from 'vue'
import type { AppServices } from '@/services'
import type { Image } from '@/shared/records'
import { useDocumentStore, useImageStore, useUserStore, useVaultStore } from '@/store'
import { addressAsOf, localFileAddress, writtenImageAddress } from './imageAddresses'
import { letGo, loadPicture } from './loadPicture'
import { showStoredImage } from './readStoredImage'

/** Milliseconds before each further attempt. */
const PAUSES = [1000, 3000, 10_000, 30_000, 60_000]

/** Milliseconds. From the cloud an image can come later than its page. Until then nothing is said to be missing. */
const PATIENCE = 5000

interface ShownImage {
  node: { attrs: Record<string, unknown> }
  context: { services: AppServices; documentId: string | null }
}

/**
 * Finds the address from which an image of a page can be loaded. The image may be a file of the vault, lie in the cloud
 * (possibly encrypted), be on its way there, or belong to another web site.
 */
export function useImageSource(props: ShownImage) {
  const { services } = props.context
  const { config } = services
  const [vaults, images, account] = [useVaultStore(), useImageStore(), useUserStore()]
  const attributes = computed(() => props.node.attrs as Record<'id' | 'src' | 'data', string | null>)
  const record = computed(() => (attributes.value.id ? images.byId(attributes.value.id) : null))
  /** Empty where nothing can be shown. Who shows the image empties it if it does not load. */
  const src = ref('')
  /** Its bytes are here, but this browser does not know their kind, such as an iPhone's HEIC. */
  const isUnknown = ref(false)
  const isSought = ref(true)
  /** Until it is known whether there is an image. After a start, the records of images come later than the pages. */
  const isAwaited = computed(() => isSought.value || (attributes.value.id && !record.value && !images.isLoaded))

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
      return addressAsOf(image.updatedAt, image.remoteUri)
    }
    // The bytes are only on this device so far.
    if (image) return image

    const { data, src: written } = attributes.value
    const { documentId } = props.context
    return (
      data ?? writtenImageAddress(written ?? '', documentId && useDocumentStore().byId(documentId)?.filepath, config)
    )
  })

  async function retrieveEncryptedImage(entity: Image): Promise<string> {
    try {
      return await showStoredImage(services, entity)
    } catch (error) {
      console.error(`Image ${entity.id} could not be read`, error)
      return ''
    }
  }

  /** Whoever no longer shows the answer lets go of it. */
  const load = (wanted = source.value) =>
    typeof wanted === 'string' ? loadPicture(services, wanted) : retrieveEncryptedImage(wanted)

  let onChange = () => {}
  /** Resolves when the image is not shown any more. The browser loads it only when the reader comes near. */
  const untilGone = () => new Promise<void>(resolve => (onChange = resolve))

  let shownId: string | null = null
  let giveUp: ReturnType<typeof setTimeout> | undefined

  function noteFound(address: string): void {
    const mayCome = !address && attributes.value.id && vaults.active?.type === 'remote'
    if (mayCome) giveUp ??= setTimeout(() => (isSought.value = false), PATIENCE)
    else isSought.value = false
  }

  /**
   * Shows the image. The former one stays until the new one has loaded, so that nothing flickers. An image that the
   * cloud does not have yet, or whose file is away for a moment, is tried again after a pause.
   */
  async function show(next: string | Image, isOutdated: () => boolean): Promise<void> {
    const { id } = attributes.value
    for (const [attempt, pause] of PAUSES.entries()) {
      const found = load(next)
      // What is known at once is shown at once.
      const address = typeof found === 'string' ? found : await found
      if (isOutdated()) return letGo(address)
      noteFound(address)
      // A further attempt moves no text unless there is something to see.
      if ((attempt === 0 && !src.value) || shownId !== id) src.value = address
      shownId = id

      if (!record.value) return void (src.value = address)
      if (address && src.value === address) await untilGone()
      else {
        const isDrawn = await canBeDrawn(address)
        if (isDrawn && !isOutdated()) return void (src.value = address)
        letGo(address)
      }
      if (isOutdated()) return
      isUnknown.value = /^(?:blob|data):/.test(address)
      if (isUnknown.value) return
      await new Promise(resolve => setTimeout(resolve, pause))
      if (isOutdated()) return
    }
  }

  /** Why files may not be where their records say: the disk is away, or this one cannot be changed. */
  const obstacle = computed(() => {
    const { isFolderAway, refusedFile } = vaults.vaultStatus(vaults.active?.id ?? '') ?? {}
    return isFolderAway || refusedFile || null
  })
  // Whoever signs in again, connects the disk again or frees a folder sees what could not be had before.
  watch(
    [source, () => Boolean(account.credentials), obstacle] as const,
    ([next], _previous, onCleanup) => {
      let outdated = false
      onCleanup(() => (outdated = true))
      void show(next, () => outdated)
    },
    { immediate: true },
  )

  watch(src, (next, former) => {
    if (next) isUnknown.value = false
    letGo(former)
    onChange()
  })
  onScopeDispose(() => {
    clearTimeout(giveUp)
    letGo(src.value)
  })

  return {
    src,
    isAwaited,
    isUnknown,
    load,
    isLoading: computed(() => props.node.attrs.loading === true && !record.value),
  }
}

function canBeDrawn(address: string): Promise<boolean> {
  if (!address) return Promise.resolve(false)
  return new Promise(resolve => {
    const image = new Image()
    image.onload = () => resolve(true)
    image.onerror = () => resolve(false)
    image.src = address
  })
}
