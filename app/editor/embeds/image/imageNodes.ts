import { InputRule, PasteRule } from '@tiptap/core'
import type { NodeType } from '@tiptap/pm/model'
import { Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { Image, ImageComponent as StoredImage, isSafeImageAddress } from '@/shared/pageHtml'
import { useImageStore } from '@/store'
import { droppedPictures } from '@/ui/focus/droppedPictures'
import type { EditorContext } from '../../EditorContext'
import { asPasted } from '../../paste/pasting'
import { createEmbedView } from '../createEmbedView'
import { insertBlocks } from '../insertBlocks'
import { isImage } from './acceptFiles'
import { createPictureStore } from './createPictureStore'
import ImageComponent from './ImageComponent.vue'
import { uploadImages } from './uploadImages'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    imageComponent: {
      /** Inserts the images among the files in place of the selection. */
      uploadImage: (files: Iterable<File>) => ReturnType
    }
  }
}

/** "![text](address)" becomes an image. Not in "[![build](...)](...)", a linked badge, which stays text in its line. */
const typedImage = /(?<!\[)!\[([^[\]]*)\]\((\S+?)(?:\s+["'](\S+)["'])?\)$/
/** The same in pasted text, with the blanks around it, which are not needed between blocks. */
const pastedImage = /(?:(?<![ \t])[ \t]+)?(?<!\[)!\[([^[\]]*)\]\(([^\s()]+)(?:\s+["'](\S+)["'])?\)[ \t]*/g

export function createImage(context: EditorContext) {
  return Image.extend({
    addNodeView: () => createEmbedView(ImageComponent, context),
    addProseMirrorPlugins: () => [createPictureStore(context)],
  })
}

export function createImageComponent(context: EditorContext) {
  function upload(view: EditorView, files: Parameters<typeof uploadImages>[2]): boolean {
    const { tr } = view.state
    const isHandled = uploadImages(context, tr, files)
    if (tr.docChanged) view.dispatch(files.source === 'Paste' ? asPasted(tr, { isFinished: true }) : tr)
    return isHandled
  }

  return StoredImage.extend({
    addNodeView: () => createEmbedView(ImageComponent, context),

    addCommands: () => ({
      uploadImage:
        files =>
        ({ tr, dispatch }) => {
          if (dispatch) uploadImages(context, tr, { files: [...files], source: 'Autocomplete' })
          return true
        },
    }),

    addInputRules() {
      return [
        new InputRule({
          find: typedImage,
          handler: ({ state: { tr }, range, match }) => placeWritten(tr, range, match, this.type),
        }),
      ]
    },

    addPasteRules() {
      return [
        new PasteRule({
          find: pastedImage,
          handler: ({ state: { tr }, range, match }) => {
            // In a list the image stays text in its line, as when the page is read from a file.
            if (tr.doc.resolve(range.from).depth === 1) placeWritten(tr, range, match, this.type)
          },
        }),
      ]
    },

    addProseMirrorPlugins: () => [
      new Plugin({
        key: new PluginKey('image-d'),
        props: {
          handlePaste(view, { clipboardData }, { content }) {
            if (!clipboardData) return false
            // If text was copied with the image, the text is pasted too. A browser also adds a copy of the image as
            // HTML, which is left out.
            const html = clipboardData.getData('text/html')
            const hasWords = html !== '' && content.textBetween(0, content.size).trim() !== ''
            // Spreadsheets add a picture of the cells themselves.
            if (hasWords && !/<img\b/i.test(html)) return false
            const isHandled = upload(view, { files: [...clipboardData.files], source: 'Paste' })
            return isHandled && !hasWords
          },

          handleDrop(view, event) {
            const { dataTransfer, clientX, clientY } = event
            const files = view.dragging ? [] : [...(dataTransfer?.files ?? [])].filter(isImage)
            const position = dropPosition(view, clientX, clientY)
            const isHandled = upload(view, { files, source: 'Drop', position })
            if (!isHandled) return false
            droppedPictures.add(event)
            view.focus()
            return true
          },
        },
      }),
    ],
  })
}

/** Replaces the markdown by the image. If the address is not one of an image, the text stays. */
function placeWritten(
  tr: Transaction,
  { from, to }: { from: number; to: number },
  [, alt, src = '', title]: RegExpMatchArray,
  type: NodeType,
) {
  if (!isSafeImageAddress(src)) return null
  const record = useImageStore().bySrc(src)
  const image = type.create({ ...(record ? { id: record.id } : { src }), alt, title: title ?? null })
  const { selection, steps } = tr
  const firstStep = steps.length
  insertBlocks(tr.delete(from, to), [image], { from, to: from })
  // The caret stays behind words that were pasted below the image.
  if (selection.from > to) tr.setSelection(selection.map(tr.doc, tr.mapping.slice(firstStep)))
  return undefined
}

/**
 * Between two blocks of the page, so that no line, list or table is torn: whichever end of the block is nearer. An empty
 * line is replaced, unless somebody writes there.
 */
function dropPosition(view: EditorView, left: number, top: number): number | undefined {
  const position = view.posAtCoords({ left, top })?.pos
  if (position === undefined) return undefined
  const { doc, selection } = view.state
  const $position = doc.resolve(position)
  const isEmptyLine = $position.depth === 1 && $position.parent.content.size === 0
  if (isEmptyLine && $position.sameParent(selection.$from)) return $position.before()
  if ($position.depth === 0 || isEmptyLine) return position
  const block = view.nodeDOM($position.before(1))
  const { top: start = 0, height = 0 } = block instanceof HTMLElement ? block.getBoundingClientRect() : {}
  return top < start + height / 2 ? $position.before(1) : $position.after(1)
}
