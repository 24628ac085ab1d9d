import type { EditorState } from '@tiptap/pm/state'

/** A selected list is named after the heading that is selected with it. Nothing when no list is. */
export function selectedListName({ doc, selection }: EditorState): string | null {
  const headings: string[] = []
  let hasList = false
  doc.nodesBetween(selection.from, selection.to, ({ type, textContent }) => {
    if (type.name === 'heading') headings.push(textContent)
    hasList ||= type.name === 'listItem'
    return type.name !== 'listItem'
  })
  if (!hasList) return null
  if (headings.length > 1) return 'Multiple'
  return (headings[0] ?? '')
    .trim()
    .toLowerCase()
    .replace(/\s/g, '-')
    .replace(/[^\w\-:/.]/g, '')
}
