import type { EditorView } from '@tiptap/pm/view'
import { binarySearch } from '@/shared/sortedIndex'

/** The positions at which a block and the one after it begin. */
interface Block {
  from: number
  to: number
}

/**
 * The position in the text that stands at this height of the window; 0 above the text. Within a block it grows evenly, also
 * in a picture. So the place is found again to the pixel, and in another width to the line.
 */
export function placeAt(view: EditorView, y: number): number {
  // Only few blocks are measured, however long the page is.
  const compare = ({ from, to }: Block) => (topOf(view, from) > y ? 1 : topOf(view, to) <= y ? -1 : 0)
  const block = binarySearch(listBlocks(view), y, compare)
  if (!block) return 0
  const { from, to } = block
  const [top, bottom] = [topOf(view, from), topOf(view, to)]
  return from + ((y - top) / (bottom - top)) * (to - from)
}

/** At which height of the window the place stands. */
export function heightOf(view: EditorView, place: number): number {
  const { from, to } = listBlocks(view).findLast(block => block.from <= place)!
  const [top, bottom] = [topOf(view, from), topOf(view, to)]
  return top + ((place - from) / (to - from)) * (bottom - top)
}

/** Lists, tables and quotes count as well as what stands in them. */
function listBlocks({ state: { doc } }: EditorView): Block[] {
  const beginnings: number[] = []
  doc.descendants((node, position) => {
    beginnings.push(position)
    return !node.isTextblock
  })
  return beginnings.map((from, index) => ({ from, to: beginnings[index + 1] ?? doc.content.size }))
}

function topOf(view: EditorView, position: number): number {
  const block = view.nodeDOM(position)
  return block instanceof Element ? block.getBoundingClientRect().top : view.dom.getBoundingClientRect().bottom
}
