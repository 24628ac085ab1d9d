import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey, Selection, type EditorState, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import type { Editor } from '@tiptap/vue-3'
import { h, render } from 'vue'
import { findAddresses, findPictures, mayHoldPictures, type Picture } from '@/shared/pageHtml/patterns'
import type { EditorContext } from '../../EditorContext'
import { renderInEditor } from '../renderInEditor'
import TextPicture from './TextPicture.vue'

interface TextPictures {
  pictures: Picture[]
  hasFocus: boolean
}

const key = new PluginKey<TextPictures>('text-pictures')

/**
 * Shows the images that stand in a line of text, such as the badges of a project. In the page they stay text, as in its
 * file; at the caret they are shown as that, and can be changed.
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

/** A block never changes, it is replaced. So each is read once, and not at every key. */
const readBlocks = new WeakMap<Node, TextPart[]>()

/** What may hold pictures, with its distance from the start of the block's content. */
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

function findInPage(doc: Node): Picture[] {
  const texts = textsIn(doc)
  if (!texts.length) return []

  const addresses = findAddresses(doc.children.map(({ textContent }) => textContent))
  return texts.flatMap(({ text, start }) =>
    findPictures(text, addresses).map(picture => ({ ...picture, from: start + picture.from, to: start + picture.to })),
  )
}

/** The engine tells of the focus with changes that change nothing. */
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

/** Not when it is selected as a whole, nor at the start of the page, where the caret is when the page opens. */
function isEdited({ from, to }: Picture, { doc, selection }: EditorState): boolean {
  if (selection.empty) return selection.from >= from && selection.from <= to && !selection.eq(Selection.atStart(doc))
  return [selection.from, selection.to].some(end => end > from && end < to)
}

function drawPicture(picture: Picture, editor: Editor, context: EditorContext): Decoration {
  function toDOM(): HTMLElement {
    const element = document.createElement('span')
    renderInEditor(editor, element, () => h(TextPicture, { picture, context }))
    return element
  }
  // Behind its text, so that a press beside it puts the caret at the end.
  return Decoration.widget(picture.to, toDOM, {
    key: JSON.stringify({ ...picture, from: 0, to: 0 }),
    side: 1,
    stopEvent: () => picture.href !== null,
    destroy: element => render(null, element as HTMLElement),
  })
}
