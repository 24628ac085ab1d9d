import type { EditorState } from '@tiptap/pm/state'
import { plainPageWords } from '@/entities/page/plainPageWords'
import { writePageHtml } from '@/shared/pageHtml'

/**
 * The name of a selected list, made from the heading that is selected with it: "Pack For Rome" gives "pack-for-rome".
 * Null if no list is selected.
 */
export function selectedListName({ doc, selection }: EditorState): string | null {
  const headings: string[] = []
  let hasList = false
  doc.nodesBetween(selection.from, selection.to, node => {
    const { name } = node.type
    if (name === 'heading') headings.push(plainPageWords(writePageHtml(node)))
    hasList ||= name === 'listItem'
    return name !== 'listItem'
  })
  if (!hasList) return null
  if (headings.length > 1) return 'Multiple'
  return (headings[0] ?? '')
    .trim()
    .toLowerCase()
    .replace(/\s/g, '-')
    .replace(/[^\w\-:/.]/g, '')
}
