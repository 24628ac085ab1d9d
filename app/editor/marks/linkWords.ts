import type { MarkType } from '@tiptap/pm/model'
import type { Transform } from '@tiptap/pm/transform'
import { isAddressOf, linkIn, siteIn } from './addresses'
import { isQuoted } from './isQuoted'
import { linksIn } from './linksIn'
import { wordsIn } from './wordsIn'

/** A word that was changed leads to the address that it is. */
export function linkWords(tr: Transform, change: Transform, type: MarkType, isPasted: boolean): void {
  const { from, to } = change.changedRange()!
  const back = change.mapping.invert()
  const [$start, $end] = [back.map(from, -1), back.map(to)].map(at => change.before.resolve(at))
  const stood = new Set(wordsIn(change.before, $start!.pos, $end!.pos).map(({ text }) => text))
  const addresses = linksIn(change.before, $start!.start(), $end!.end(), type).filter(isAddressOf)

  const words = wordsIn(tr.doc, from, to).filter(({ text }) => !stood.has(text))
  const mended = words
    .flatMap(word => linksIn(tr.doc, word.from, word.to, type))
    .filter(own => addresses.some(({ link }) => link.eq(own.link)))
  for (const one of mended) tr.removeMark(one.from, one.to, one.link)

  for (const word of words) {
    const former = mended.find(one => one.from < word.to && one.to > word.from)
    // What is pasted is no part of the words beside it.
    const isApart = isPasted && !former
    const [start, end] = isApart ? [Math.max(word.from, from), Math.min(word.to, to)] : [word.from, word.to]
    const text = tr.doc.textBetween(start, end)
    const address = former ? siteIn(text, former.link) : linkIn(text)
    if (!address || isQuoted(tr.doc, start + address.start, start + address.end)) continue
    tr.addMark(start + address.start, start + address.end, type.create({ href: address.href }))
  }
}
