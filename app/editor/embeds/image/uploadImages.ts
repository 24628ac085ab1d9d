import type { Transaction } from '@tiptap/pm/state'
import { TabType } from '@/shared/constants'
import { ImageComponent } from '@/shared/pageHtml'
import { useDocumentStore, useImageStore, useVaultStore, type NewImage } from '@/store'
import { PageHandle } from '../../content/PageHandle'
import type { EditorContext } from '../../EditorContext'
import { showPlace } from '../../showPlace'
import { insertBlocks } from '../insertBlocks'
import { acceptFiles, extensionOf } from './acceptFiles'
import { insertPictures } from './insertPictures'
import { nameImage } from './nameImage'

interface Upload {
  files: File[]
  source: 'Drop' | 'Paste' | 'Autocomplete'
  /** Without a position the images replace the selection. */
  position?: number
}

/**
 * Inserts the images among the files into the page at once, and stores them meanwhile. If storing one fails, it is
 * removed again. Returns false if there is no image among the files, so that others can handle them.
 */
export function uploadImages(
  context: EditorContext,
  transaction: Transaction,
  { files, source, position }: Upload,
): boolean {
  const { tabs, tracking } = context.services
  const { accepted, refused } = acceptFiles(files, useVaultStore().active?.type === 'local')
  for (const { name } of refused) tellFailure(context, `Could not upload\n${name}\n because of file size limit(8MB)`)
  if (!accepted.length) return refused.length > 0

  const type = transaction.doc.type.schema.nodes[ImageComponent.name]!
  const images = accepted.map(file => {
    const image = {
      id: crypto.randomUUID(),
      alt: file.name || 'unknown',
      data: URL.createObjectURL(file),
      loading: true,
    }
    void storeShown(context, file, image).finally(() => URL.revokeObjectURL(image.data))
    return type.create(image)
  })
  if (position === undefined) {
    const last = insertPictures(transaction, images)
    // It has no height before it is drawn, and would then be out of sight below.
    context.nextTick(() => {
      const picture = last === null ? null : context.editor()?.view.nodeDOM(last)
      if (picture instanceof Element) showPlace(picture)
    })
  } else {
    // Somebody who writes goes on where they were.
    const { selection, steps } = transaction
    const firstStep = steps.length
    insertBlocks(transaction, images, { from: position, to: position })
    transaction.setSelection(selection.map(transaction.doc, transaction.mapping.slice(firstStep)))
  }

  const tab = tabs.activeTab()
  const sourceMeta = tab?.type === TabType.MY_DAY ? 'My Day' : 'Page'
  if (tab) tracking.trackEventV2('Editor', { action: 'Insert Image', source, sourceMeta })
  return true
}

/** Stores the image that the page shows already, or removes it again. */
export async function storeShown(
  context: EditorContext,
  file: File | (() => Promise<File>),
  { id, alt: name }: Record<'id' | 'alt', string>,
): Promise<void> {
  const page = new PageHandle(context.editor()!, context)
  try {
    await saveImage(context, file, id)
  } catch (error) {
    console.error(`Image ${id} could not be stored`, error)
    tellFailure(context, `Could not upload\n${name}`)
    page.change(transaction => removeImage(transaction, id))
  }
}

/** Stores an image as belonging to the page that is open now. */
export function saveImage(
  { documentId }: EditorContext,
  file: File | (() => Promise<File>),
  id: string,
): Promise<void> {
  const entityId = documentId ?? ''
  const folderId = useDocumentStore().byId(entityId)?.projectId
  const imageOf = (data: File): NewImage => ({
    id,
    entityType: 'documents',
    entityId,
    data,
    folderId,
    name: nameImage(data, id),
    ext: extensionOf(data),
  })
  return useImageStore().update(typeof file === 'function' ? async () => imageOf(await file()) : imageOf(file))
}

/** Removes an image that could not be stored. If it stayed, the person would think that it is safe. */
function removeImage(transaction: Transaction, id: string): void {
  transaction.setMeta('addToHistory', false).doc.descendants(({ type, attrs }, position) => {
    if (type.name !== ImageComponent.name || attrs.id !== id) return
    const at = transaction.mapping.map(position)
    transaction.delete(at, at + 1)
  })
}

function tellFailure({ services }: EditorContext, displayText: string): void {
  services.utils.showErrorNotification(displayText)
}
