import type { MarkType } from '@tiptap/pm/model'
import { AddMarkStep, type Step, type Transform } from '@tiptap/pm/transform'
import { isAddressOf, linkIn, siteIn } from './addresses'
import { isQuoted } from './isQuoted'
import { linksIn } from './linksIn'
import { wordsIn } from './wordsIn'

/** A word that was changed leads to the address that it is. */
export function linkWords(tr: Transform, change: Transform, type: MarkType, isPasted: boolean): void {
  for (const { from, to } of change.steps.filter(marksCode)) {
    for (const one of linksIn(tr.doc, from, to, type).filter(isAddressOf)) tr.removeMark(one.from, one.to, one.link)
  }
  const written = change.changedRange()
  if (!written) return
  const { from, to } = written
  const $from = tr.doc.resolve(from)
  const isInLine = $from.parent.isTextblock && $from.sameParent(tr.doc.resolve(to))
  // Lines that are moved, or become a list, are not written anew.
  if (!isInLine && !isPasted && tr.doc.textBetween(from, to)) return

  const { before, mapping } = change
  const back = mapping.invert()
  const [start, end] = [back.map(from, -1), back.map(to)]
  const stood = wordsIn(before, start, end)
  const links = linksIn(before, (stood[0]?.from ?? start) - 1, (stood.at(-1)?.to ?? end) + 1, type)
  const hasOwnLink = linksIn(tr.doc, from, to, type).some(own => !links.some(({ link }) => link.eq(own.link)))
  const mended = hasOwnLink
    ? []
    : links.filter(isAddressOf).map(({ link, ...one }) => {
        return { from: mapping.map(one.from, -1), to: mapping.map(one.to), link }
      })

  for (const word of wordsIn(tr.doc, from, to)) {
    const isNew = word.from >= from && word.to <= to
    const isBeside = word.to <= from || word.from >= to
    const former = isNew ? undefined : mended.find(one => one.from < word.to && one.to > word.from)
    if (former) tr.removeMark(former.from, former.to, former.link)
    else if (isBeside && stood.some(({ text }) => text === word.text)) continue
    // What is pasted is no part of the words beside it.
    const part = isPasted && !former ? { from: Math.max(word.from, from), to: Math.min(word.to, to) } : word
    const text = tr.doc.textBetween(part.from, part.to)
    const address = former ? siteIn(text, former.link) : linkIn(text)
    if (!address || isQuoted(tr.doc, part.from + address.start, part.from + address.end)) continue
    tr.addMark(part.from + address.start, part.from + address.end, type.create({ href: address.href }))
  }
}

/** An address that is marked as code is a link no longer. */
function marksCode(step: Step): step is AddMarkStep {
  return step instanceof AddMarkStep && step.mark.type.name === 'code'
}
