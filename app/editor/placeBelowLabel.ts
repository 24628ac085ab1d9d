import type { Node } from '@tiptap/pm/model'
import { Selection } from '@tiptap/pm/state'
import { labelPatterns } from '@/shared/labels'
import { MEETING_LABEL } from '@/utilities'

/**
 * Where somebody begins to write in a page whose first line begins with a label: beside that, the next letters would make
 * another label of it. Null for all other pages.
 */
export function placeBelowLabel(doc: Node): Selection | null {
  let place = Selection.atStart(doc)
  const label = labelAtStart(place.$from.parent)
  if (!label) return null
  if (label === MEETING_LABEL) return placeForNotes(doc)
  while (labelAtStart(place.$from.parent)) {
    const next = Selection.findFrom(doc.resolve(place.$from.after()), 1, true)
    if (!next) return Selection.atEnd(doc)
    place = next
  }
  return place
}

function labelAtStart(line: Node): string | undefined {
  if (!line.isTextblock || line.type.spec.code) return undefined
  const [found] = line.textBetween(0, line.content.size, null, '\uFFFC').matchAll(labelPatterns.labelInText)
  return found?.index === 0 ? found[1] : undefined
}

/** In the notes of a meeting: the first empty line below their heading, or the end of the page. */
export function placeForNotes(doc: Node): Selection {
  let isBelow = false
  let line: number | undefined
  doc.forEach((node, position) => {
    // A file does not keep the heading's id.
    if (node.type.name === 'heading') isBelow = node.textContent === 'Notes:'
    else if (isBelow && node.type.name === 'paragraph' && node.childCount === 0) line ??= position + 1
  })
  return line === undefined ? Selection.atEnd(doc) : Selection.near(doc.resolve(line))
}
