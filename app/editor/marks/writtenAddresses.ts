import type { MarkType } from '@tiptap/pm/model'
import { Plugin, Selection } from '@tiptap/pm/state'
import { AddMarkStep, Mapping, ReplaceStep, Transform } from '@tiptap/pm/transform'
import { find } from 'linkifyjs'
import { isWriting } from '../lists/JoinedLists'
import { changedPart } from '../paste/changedPart'
import { isQuoted } from './isQuoted'
import { isAddressOf, linksIn } from './linksIn'
import { wordsIn, type Word } from './wordsIn'

/** The address in a word, if only signs stand around it. */
export function linkInWord(word: string, isWanted: (address: string) => boolean, defaultProtocol = 'http') {
  const [link, ...others] = find(word, { defaultProtocol })
  if (!link || others.length > 0 || !isWanted(link.value)) return null
  const around = word.slice(0, link.start) + word.slice(link.end)
  return /[\p{L}\p{N}#@]/u.test(around) ? null : link
}

/**
 * Words that the file, too, shows as a link: not "end.In", which is a sentence without a blank, and none with "]", such as
 * "![](https://a.org/b.png)".
 */
const shownInFiles = /^[^\w\]]*(?:https?:\/\/|www\.|\w[^/\]@]*@)[^\]]+$/

/** The address in a word that cannot be a name: "https://a.org", but not "Booking.com". */
export function clearAddressIn(word: string, isWanted: (address: string) => boolean) {
  return shownInFiles.test(word) ? linkInWord(word, isWanted) : null
}

export function linkWord(
  transform: Transform,
  { from, text }: Word,
  type: MarkType,
  isWanted: (address: string) => boolean,
  protocol?: string,
): void {
  const link = linkInWord(text, isWanted, protocol)
  if (!link) return
  const [start, end] = [from + link.start, from + link.end]
  if (!isQuoted(transform.doc, start, end)) transform.addMark(start, end, type.create({ href: link.href }))
}

/** Addresses in pasted text become links. */
export function linkPasted(type: MarkType, isWanted: (address: string) => boolean): Plugin {
  return new Plugin({
    appendTransaction([first], before, { doc, selection, tr }) {
      if (first?.getMeta('uiEvent') !== 'paste') return null
      const linked = new Transform(doc)
      const pasted = changedPart(before.doc, doc)
      for (const word of wordsIn(doc, pasted.from, pasted.to)) {
        // Behind the caret goes on what stood there before.
        const text = selection.from > word.from ? word.text.slice(0, selection.from - word.from) : word.text
        if (shownInFiles.test(text)) linkWord(linked, { ...word, text }, type, isWanted)
      }
      if (!linked.docChanged) return null

      // One step for all: hundreds of them would keep the person waiting.
      const { from, to } = changedPart(doc, linked.doc)
      tr.step(new ReplaceStep(from, to, linked.doc.slice(from, to)))
      return tr.setSelection(Selection.fromJSON(tr.doc, selection.toJSON()))
    },
  })
}

/** Beside an address one writes outside the link. So one does where a whole link was deleted. */
export function leaveAddress(type: MarkType): Plugin {
  return new Plugin({
    appendTransaction(_transactions, _before, { selection: { empty, $from }, storedMarks, tr }) {
      const link = empty && type.isInSet(storedMarks ?? $from.marks())
      if (!link) return null
      const [linked, other] = [$from.nodeBefore, $from.nodeAfter].filter(node => node && link.isInSet(node.marks))
      return !linked || (!other && isAddressOf(linked, link)) ? tr.removeStoredMark(type) : null
    },
  })
}

/** Behind any other link one does so from the first blank on. */
export function leaveAtBlank(type: MarkType): Plugin {
  return new Plugin({
    appendTransaction([first, ...others], _before, { doc, tr }) {
      const written = first && isWriting(first) ? first.changedRange() : null
      if (!written) return null
      const mapping = new Mapping(others.flatMap(({ mapping }) => mapping.maps))
      const [from, to] = [mapping.map(written.from), mapping.map(written.to)]
      const blank = doc.textBetween(from, to, '\n', ' ').search(/\s/)
      const link = type.isInSet(doc.resolve(from).nodeBefore?.marks ?? [])
      const goesOn = link && doc.resolve(to).nodeAfter?.marks.some(mark => mark.eq(link))
      return link && blank >= 0 && !goesOn ? tr.removeMark(from + blank, to, link).removeStoredMark(type) : null
    },
  })
}

/** An address that is marked as code is a link no longer. */
export function unlinkCode(type: MarkType): Plugin {
  return new Plugin({
    appendTransaction(transactions, before, { doc, tr }) {
      const steps = transactions.flatMap(({ steps }) => steps)
      if (!steps.some(step => step instanceof AddMarkStep && step.mark.type.name === 'code')) return null
      const changed = changedPart(before.doc, doc)
      for (const { from, to, node, link } of linksIn(doc, changed.from, changed.to, type)) {
        const isCode = node.marks.some(({ type }) => type.name === 'code')
        if (isCode && isAddressOf(node, link)) tr.removeMark(from, to, link)
      }
      return tr.docChanged ? tr : null
    },
  })
}
