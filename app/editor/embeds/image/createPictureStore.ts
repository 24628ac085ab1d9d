import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { Image, ImageComponent } from '@/shared/pageHtml'
import { holdsPictureBytes, readDefinition } from '@/shared/pageHtml/patterns'
import { useVaultStore } from '@/store'
import { PageHandle } from '../../content/PageHandle'
import type { EditorContext } from '../../EditorContext'
import { acceptFiles } from './acceptFiles'
import { fileOfAddress } from './fileOfAddress'
import { saveImage } from './uploadImages'

interface HeldPictures {
  isAny: boolean
  /** Decorations that hide lines which only consist of the bytes of an image. */
  lines: DecorationSet
  /**
   * Whether the page was changed since it was opened. Until then its images are left alone, since opening a page must
   * not change it.
   */
  isWorkedOn: boolean
}

const key = new PluginKey<HeldPictures>('picture-store')

/**
 * Turns images that are written out in the text of a page ("data:image/png;base64,...") into files. Text pasted from
 * mails or word processors contains such images, and they make the page megabytes long.
 *
 * This happens at the first change of the page. The bytes stay in the page until the file is stored.
 */
export function createPictureStore(context: EditorContext): Plugin<HeldPictures> {
  /** The ids of stored images by their bytes. After undo an image can come back, and is not stored a second time. */
  const storedIds = new Map<string, string | null>()
  const underWay = new Set<string>()

  async function store(src: string, alt: string | null): Promise<void> {
    if (underWay.has(src)) return
    underWay.add(src)
    const page = new PageHandle(context.editor()!, context)
    const known = storedIds.get(src)
    const id = known === undefined ? await storeFile(src, alt) : await Promise.resolve(known)
    storedIds.set(src, id)
    underWay.delete(src)
    if (id) page.change(transaction => replacePicture(transaction, src, id))
  }

  async function storeFile(src: string, alt: string | null): Promise<string | null> {
    const file = fileOfAddress(src, alt)
    const isLocal = useVaultStore().active?.type === 'local'
    if (!file || !acceptFiles([file], isLocal).accepted.length) return null
    const id = crypto.randomUUID()
    try {
      await saveImage(context, file, id)
      return id
    } catch (error) {
      console.error(`Image ${id} stays in its page`, error)
      return null
    }
  }

  return new Plugin<HeldPictures>({
    key,
    state: {
      init: (_config, { doc }) => ({ isAny: findPictures(doc).size > 0, lines: hideBytes(doc), isWorkedOn: false }),
      apply(transaction, before, { doc: former }, { doc }) {
        if (!transaction.docChanged) return before
        const isWorkedOn = before.isWorkedOn || transaction.getMeta('addToHistory') !== false
        const start = before.isAny ? 0 : former.content.findDiffStart(doc.content)
        const end = before.isAny ? doc.content.size : (former.content.findDiffEnd(doc.content)?.b ?? 0)
        const isAny = start !== null && findPictures(doc, start, Math.max(start, end)).size > 0
        return { isAny, lines: hideBytes(doc), isWorkedOn }
      },
    },
    props: { decorations: state => key.getState(state)!.lines },
    view: () => ({
      update(view, { doc }) {
        const { isAny, isWorkedOn } = key.getState(view.state)!
        if (!isAny || !isWorkedOn || doc === view.state.doc) return
        for (const [src, alt] of findPictures(view.state.doc)) void store(src, alt)
      },
    }),
  })
}

function hideBytes(doc: Node): DecorationSet {
  const lines: Decoration[] = []
  doc.forEach((block, position) => {
    if (block.type.name === 'paragraph' && holdsPictureBytes(block.firstChild?.text ?? '')) {
      lines.push(Decoration.node(position, position + block.nodeSize, { class: 'picture-bytes' }))
    }
  })
  return DecorationSet.create(doc, lines)
}

/** The images whose bytes are in the page, each with its description. */
function findPictures(doc: Node, from = 0, to = doc.content.size): Map<string, string | null> {
  const pictures = new Map<string, string | null>()
  doc.nodesBetween(from, to, ({ type, attrs, isTextblock }) => {
    const src = type.name === Image.name ? String(attrs.src) : ''
    if (src.startsWith('data:')) pictures.set(src, attrs.alt as string | null)
    return !isTextblock
  })
  return pictures
}

function replacePicture(transaction: Transaction, src: string, id: string): void {
  const { doc } = transaction.setMeta('addToHistory', false)
  const type = doc.type.schema.nodes[ImageComponent.name]!
  doc.descendants((node, position) => {
    const at = transaction.mapping.map(position)
    if (node.type.name === Image.name && node.attrs.src === src) {
      const { alt, title, width } = node.attrs as Record<string, unknown>
      transaction.replaceWith(at, at + 1, type.create({ id, alt, title, width }))
    }
    // In markdown the bytes can stand in a line of their own ("[photo]: data:image/..."). It is not needed any more.
    const isDefinition = node.type.name === 'paragraph' && node.content.size > src.length
    if (isDefinition && readDefinition(node.textContent)?.href === src) transaction.delete(at, at + node.nodeSize)
    return !node.isTextblock
  })
}
