import type { Node } from '@tiptap/pm/model'
import { TASK_NODE } from '@/shared/pageHtml'

const linesAndLists = ['paragraph', TASK_NODE, 'bulletList', 'orderedList']

export function fitsIntoList(blocks: readonly Node[]): boolean {
  return blocks.every(({ type, isInline }) => isInline || linesAndLists.includes(type.name))
}
