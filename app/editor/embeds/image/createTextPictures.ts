import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey, Selection, type EditorState, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import type { Editor } from '@tiptap/vue-3'
import { h, render } from 'vue'
import {
  findPictures,
  imageFile,
  mayHoldPictures,
  type Picture,
  type WrittenReference,
} from '@/shared/pageHtml/patterns'
import type { EditorContext } from '../../EditorContext'
import { usualFile } from '../../links/usualFile'
import { addressesIn } from '../../marks/followDefinitions'
import { renderInEditor } from '../renderInEditor'
import FileLink from './FileLink.vue'
import { isOtherFile } from './isOtherFile'
import TextPicture from './TextPicture.vue'

interface TextPictures {
  pictures: Picture[]
  hasFocus: boolean
}

const key = new PluginKey<TextPictures>('text-pictures')

/**
 * Shows images that are written within a line of text, such as the badges of a project:
 * "![build](https://example.org/build.svg)". In the page they stay text, as in its file. While the caret is in such a
 * text, the text itself is shown and can be changed.
 */
export function createTextPictures(context: EditorContext) {
  return Extension.create({
    name: 'text-pictures',
    addProseMirrorPlugins() {
      const draw = (picture: Picture) => drawPicture(picture, this.editor as Editor, context)
      return [
        new Plugin<TextPictures>({
          key,
          state: {
            init: (_config, { doc }) => ({ pictures: findInPage(doc), hasFocus: false }),
            apply: (transaction, before) => ({
              pictures: transaction.docChanged ? findInPage(transaction.doc) : before.pictures,
              hasFocus: hasFocusAfter(transaction) ?? before.hasFocus,
            }),
          },
          props: { decorations: state => decorate(state, draw) },
        }),
      ]
    },
  })
}

interface TextPart {
  text: string
  start: number
}

/**
 * What was found in each block. The engine replaces a block when it changes, so an entry stays valid, and a key only
 * makes one block be read again.
 */
const readBlocks = new WeakMap<Node, TextPart[]>()

/** The texts of a block that may contain images, each with its offset from the start of the block. */
function textsIn(block: Node): TextPart[] {
  const known = readBlocks.get(block)
  if (known) return known
  const texts: TextPart[] = []
  if (!block.type.spec.code) {
    block.forEach((node, offset) => {
      const { text, marks } = node
      const isCode = marks.some(({ type }) => type.spec.code)
      if (text && !isCode && mayHoldPictures(text)) texts.push({ text, start: offset })
      if (node.isBlock) for (const part of textsIn(node)) texts.push({ ...part, start: offset + 1 + part.start })
    })
  }
  readBlocks.set(block, texts)
  return texts
}

/** `[[paper.pdf]]` leads to the file as `![[paper.pdf]]` does. */
function isFile({ target, isPicture }: WrittenReference): boolean {
  return usualFile.test(target) ? isPicture || isOtherFile(target) : isPicture && imageFile.test(target)
}

function findInPage(doc: Node): Picture[] {
  const texts = textsIn(doc)
  if (!texts.length) return []

  const addresses = addressesIn(doc)
  return texts.flatMap(({ text, start }) =>
    findPictures(text, addresses, isFile).map(picture => ({
      ...picture,
      from: start + picture.from,
      to: start + picture.to,
    })),
  )
}

/** The engine reports a change of the focus by a transaction without steps. */
function hasFocusAfter(transaction: Transaction): boolean | undefined {
  if (transaction.getMeta('focus')) return true
  return transaction.getMeta('blur') ? false : undefined
}

function decorate(state: EditorState, draw: (picture: Picture) => Decoration): DecorationSet | null {
  const { pictures, hasFocus } = key.getState(state)!
  if (!pictures.length) return null
  const shown = hasFocus ? pictures.filter(picture => !isEdited(picture, state)) : pictures
  const decorations = shown.flatMap(picture => [
    draw(picture),
    Decoration.inline(picture.from, picture.to, { class: 'picture-source' }),
  ])
  return DecorationSet.create(state.doc, decorations)
}

/**
 * Whether the caret is in the text of an image. The start of the page does not count: the caret is there when a page
 * opens, and an image in the first line should be seen.
 */
function isEdited({ from, to }: Picture, { doc, selection }: EditorState): boolean {
  if (selection.empty) return selection.from >= from && selection.from <= to && !selection.eq(Selection.atStart(doc))
  return [selection.from, selection.to].some(end => end > from && end < to)
}

function drawPicture(picture: Picture, editor: Editor, context: EditorContext): Decoration {
  function toDOM(): HTMLElement {
    const element = document.createElement('span')
    const { src, alt } = picture
    renderInEditor(editor, element, () =>
      isOtherFile(src) ? h(FileLink, { address: src, words: alt, context }) : h(TextPicture, { picture, context }),
    )
    return element
  }
  // The image is drawn behind its text, so that a click beside it puts the caret at the end.
  return Decoration.widget(picture.to, toDOM, {
    key: JSON.stringify({ ...picture, from: 0, to: 0 }),
    side: 1,
    stopEvent: () => picture.href !== null,
    destroy: element => render(null, element as HTMLElement),
  })
}
