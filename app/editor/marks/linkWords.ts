import type { MarkType, Node } from '@tiptap/pm/model'
import type { Transform } from '@tiptap/pm/transform'
import { isAddressOf, linkIn, siteIn } from './addresses'
import { isQuoted } from './isQuoted'
import { linksIn } from './linksIn'
import { wordsIn, type Word } from './wordsIn'

/** A word that was changed leads to the address that it is. */
export function linkWords(tr: Transform, change: Transform, type: MarkType): void {
  const { from, to } = change.changedRange()!
  const { before, mapping } = change
  const back = mapping.invert()
  const [start, end] = [back.map(from, -1), back.map(to)]
  // An address may be pasted over itself, and has no link then.
  const describe = (doc: Node, word: Word) => `${word.text} ${doc.rangeHasMark(word.from, word.to, type)}`
  const stood = new Set(wordsIn(before, start, end).map(word => describe(before, word)))
  const words = wordsIn(tr.doc, from, to).filter(word => !stood.has(describe(tr.doc, word)))

  const addresses = linksIn(before, before.resolve(start).start(), before.resolve(end).end(), type)
    .filter(isAddressOf)
    .map(one => ({ link: one.link, from: mapping.map(one.from, -1), to: mapping.map(one.to) }))
  // A name in the same line may lead to the same address.
  const mended = (addresses.length > 0 ? words : [])
    .flatMap(word => linksIn(tr.doc, word.from, word.to, type))
    .filter(own => addresses.some(({ link, from, to }) => link.eq(own.link) && from < own.to && to > own.from))
  for (const one of mended) tr.removeMark(one.from, one.to, one.link)

  for (const word of words) {
    const former = mended.find(one => one.from < word.to && one.to > word.from)
    const address = former ? siteIn(word.text, former.link) : linkIn(word.text)
    if (!address) continue
    const [first, last] = [word.from + address.start, word.from + address.end]
    if (!isQuoted(tr.doc, first, last)) tr.addMark(first, last, type.create({ href: address.href }))
  }
}
