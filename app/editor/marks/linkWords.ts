import type { MarkType } from '@tiptap/pm/model'
import type { Transform } from '@tiptap/pm/transform'
import { isAddressOf, linkIn, siteIn } from './addresses'
import { isQuoted } from './isQuoted'
import { linksIn } from './linksIn'
import { wordsIn } from './wordsIn'

/** A word that was changed leads to the address that it is. */
export function linkWords(tr: Transform, change: Transform, type: MarkType, isPasted: boolean): void {
  const { from, to } = change.changedRange()!
  const { before, mapping } = change
  const back = mapping.invert()
  const [start, end] = [back.map(from, -1), back.map(to)]
  const stood = new Set(wordsIn(before, start, end).map(({ text }) => text))
  const words = wordsIn(tr.doc, from, to).filter(({ text }) => !stood.has(text))

  const addresses = linksIn(before, before.resolve(start).start(), before.resolve(end).end(), type).filter(isAddressOf)
  const mended = words
    .flatMap(word => linksIn(tr.doc, word.from, word.to, type))
    .filter(own => addresses.some(({ link }) => link.eq(own.link)))
  for (const one of mended) tr.removeMark(one.from, one.to, one.link)

  for (const word of words) {
    const former = mended.find(one => one.from < word.to && one.to > word.from)
    // What is pasted is no part of the words beside it.
    const isApart = isPasted && !former
    const part = isApart ? { from: Math.max(word.from, from), to: Math.min(word.to, to) } : word
    const text = tr.doc.textBetween(part.from, part.to)
    const address = former ? siteIn(text, former.link) : linkIn(text)
    if (!address || isQuoted(tr.doc, part.from + address.start, part.from + address.end)) continue
    tr.addMark(part.from + address.start, part.from + address.end, type.create({ href: address.href }))
  }
}
