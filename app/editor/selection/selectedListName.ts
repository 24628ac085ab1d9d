import type { EditorState } from '@tiptap/pm/state'
import { plainPageWords } from '@/entities/page/plainPageWords'
import { writePageHtml } from '@/shared/pageHtml'

/** A selected list is named after the heading that is selected with it. Nothing when no list is. */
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
