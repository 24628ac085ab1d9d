import { Fragment, Slice } from '@tiptap/pm/model'
import { ImageComponent } from '@/shared/pageHtml'
import type { Image } from '@/shared/records'
import { useVaultStore } from '@/store'
import type { EditorContext } from '../../EditorContext'
import { acceptFiles } from './acceptFiles'
import { fileOfAddress } from './fileOfAddress'
import { readStoredImage } from './readStoredImage'
import { storeShown } from './uploadImages'

/**
 * Stores the pasted images of another vault as images of this one. Their ids name that vault, too ("vault/image"), and
 * `src` is what was copied for other programs, if anything.
 */
export function adoptImages(context: EditorContext, { content, openStart, openEnd }: Slice): Slice {
  return new Slice(adoptIn(context, content), openStart, openEnd)
}

function adoptIn(context: EditorContext, fragment: Fragment): Fragment {
  const nodes = fragment.content.map(node => {
    const { id: origin, src, alt, title, width } = node.attrs as Record<string, string | null | undefined>
    if (node.type.name !== ImageComponent.name || !origin?.includes('/'))
      return node.copy(adoptIn(context, node.content))
    const id = crypto.randomUUID()
    void storeShown(context, () => findFile(context, origin, src ?? null), { id, alt: alt || 'Image' })
    return node.type.create({ id, alt, title, width, data: src, loading: true })
  })
  return Fragment.fromArray(nodes)
}

/** The whole file, or else what was copied of it. */
async function findFile({ services }: EditorContext, origin: string, copied: string | null): Promise<File> {
  const [vaultId = '', id = ''] = origin.split('/')
  const image = await services.workers.database.retrieve<Image>(vaultId, 'images', id).catch(() => null)
  const whole = image && fileOfAddress((await readStoredImage(services, image).catch(() => null)) ?? '', image.name)
  const files = [whole, fileOfAddress(copied ?? '', image?.name ?? null)].filter(file => file !== null)
  const [file] = acceptFiles(files, useVaultStore().active?.type === 'local').accepted
  if (!file) throw new Error(`Image ${id} of vault ${vaultId} is not on this device`)
  return file
}
