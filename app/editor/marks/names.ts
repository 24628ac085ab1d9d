import type { Range } from '@tiptap/core'
import type { Mark, MarkType } from '@tiptap/pm/model'
import type { EditorState, Transaction } from '@tiptap/pm/state'
import type { Transform } from '@tiptap/pm/transform'
import { addressIn, isAddressOf, linkIn } from './addresses'
import { linksIn } from './linksIn'

/** What somebody writes or pastes in place of a link's name, until the caret moves. */
export interface NewName extends Range {
  link: Mark
}

export function followName(change: Transaction, name: NewName | null, { doc, selection }: EditorState, type: MarkType) {
  if (!change.changedRange()) return change.selectionSet ? null : name
  const [selected] = linksIn(doc, selection.from, selection.to, type)
  // Nothing else is selected, but perhaps a blank.
  const isName = selected?.text === doc.textBetween(selection.from, selection.to).trimEnd() && !isAddressOf(selected)
  const former = name ?? (isName ? selected : null)
  // Behind an address one writes on in the sentence.
  if (!former || (name && addressIn(doc.textBetween(name.from, name.to)))) return null

  const [from, to] = [change.mapping.map(former.from, -1), change.mapping.map(former.to)]
  const $from = change.doc.resolve(from)
  const isInLine = $from.parent.isTextblock && $from.sameParent(change.doc.resolve(to))
  // Where letters are composed, the former name is deleted first.
  const isDeleted = from === to && change.getMeta('composition') === undefined
  const hasOwnLink = !name && change.doc.rangeHasMark(from, to, type)
  return isInLine && !isDeleted && !hasOwnLink ? { from, to, link: former.link } : null
}

/** All words of a new name are linked. If it is itself an address, it leads there. */
export function linkName(tr: Transform, { from, to, link }: NewName): void {
  const name = tr.doc.textBetween(from, to)
  const address = linkIn(name)
  tr.addMark(from, to, address?.value === name ? link.type.create({ href: address.href }) : link)
}

/** Whoever writes on in a link keeps it, and at its end up to the first blank. */
export function goOnWithLink(tr: Transform, change: Transform, type: MarkType): void {
  const { from, to } = change.changedRange() ?? { from: 0, to: 0 }
  const [$from, $to] = [tr.doc.resolve(from), tr.doc.resolve(to)]
  const link = type.isInSet($from.nodeBefore?.marks ?? [])
  if (!link || !$from.sameParent($to) || tr.doc.rangeHasMark(from, to, type)) return
  const isWithin = link.isInSet($to.nodeAfter?.marks ?? [])
  const [word = ''] = tr.doc.textBetween(from, to, null, ' ').split(/\s/, 1)
  tr.addMark(from, isWithin ? to : from + word.length, link)
}
