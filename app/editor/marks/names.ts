import type { Mark, MarkType } from '@tiptap/pm/model'
import type { EditorState, Transaction } from '@tiptap/pm/state'
import type { Transform } from '@tiptap/pm/transform'
import { addressIn, isAddressOf, linkIn } from './addresses'
import { linksIn } from './linksIn'

/**
 * Whoever selects the name of a link to a site or a page, and nothing else, gives it another one, until the caret moves.
 * All its words are linked, but an address leads there itself. False if no name was given.
 */
export function giveName(
  tr: Transaction,
  change: Transform,
  former: EditorState,
  type: MarkType,
  wasPasted: boolean,
): boolean {
  const link = linkToName(former, type)
  const { selection } = former
  const [from, to] = [change.mapping.map(selection.from, -1), change.mapping.map(selection.to)]
  const isAtCaret = to === tr.selection.from && tr.doc.resolve(from).sameParent(tr.doc.resolve(to))
  const isDeleted = from === to && !selection.empty
  const hasOwnLink = linksIn(tr.doc, from, to, type).some(own => link && !own.link.eq(link))
  if (!link || !isAtCaret || isDeleted || hasOwnLink) return false

  // "Booking.com" may be all of the name, or its beginning.
  const [begun] = linksIn(former.doc, from - 1, from, type)
  tr.addMark(begun && isAddressOf(begun) ? begun.from : from, to, link)
  const [name] = linksIn(tr.doc, to - 1, to, type)
  const text = (name?.to === to ? name.text : '').split(/\s/).at(-1)!
  const address = linkIn(text)
  if (address?.value === text) tr.addMark(to - text.length, to, type.create({ href: address.href }))
  // A pasted name is whole, and behind an address one writes on in the sentence.
  if (!wasPasted && addressIn(text)?.value !== text) tr.addStoredMark(link)
  return true
}

function linkToName({ doc, selection, storedMarks }: EditorState, type: MarkType): Mark | undefined {
  // Within a link, what is written belongs to it anyway.
  if (selection.empty) return type.isInSet(selection.$from.marks()) ? undefined : type.isInSet(storedMarks ?? [])
  const [selected] = linksIn(doc, selection.from, selection.to, type)
  // A double-click can select the blank behind it, too.
  const isName = selected?.text === doc.textBetween(selection.from, selection.to).trimEnd() && !isAddressOf(selected)
  // Another name is another person, and a mail to the former one would go astray.
  const isPerson = /^mailto:/i.test(String(selected?.link.attrs.href))
  return isName && !isPerson ? selected.link : undefined
}

/** Whoever writes on in a link keeps it, and at its end up to the first blank. */
export function goOnWithLink(tr: Transform, change: Transform, type: MarkType): void {
  const { from, to } = change.changedRange()!
  const [$from, $to] = [tr.doc.resolve(from), tr.doc.resolve(to)]
  const [named] = linksIn(tr.doc, from - 1, from, type)
  if (!named || isAddressOf(named) || !$from.sameParent($to) || tr.doc.rangeHasMark(from, to, type)) return
  const isWithin = named.link.isInSet($to.nodeAfter?.marks ?? [])
  const [word = ''] = tr.doc.textBetween(from, to, null, ' ').split(/\s/, 1)
  tr.addMark(from, isWithin ? to : from + word.length, named.link)
}
