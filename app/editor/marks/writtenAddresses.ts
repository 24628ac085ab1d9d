import type { Mark, MarkType, Node } from '@tiptap/pm/model'
import { Plugin, Selection } from '@tiptap/pm/state'
import { AddMarkStep, ReplaceStep, Transform } from '@tiptap/pm/transform'
import { find } from 'linkifyjs'
import { readDefinition } from '@/shared/pageHtml/patterns'
import { causeOf } from '../causeOf'
import { changedPart } from '../paste/changedPart'
import { isTyping } from '../suggestions/isTyping'
import { isQuoted } from './isQuoted'

/** The address in a word, if only signs stand around it. */
export function linkInWord(word: string, isWanted: (address: string) => boolean) {
  const [link, ...others] = find(word)
  if (!link || others.length > 0 || !isWanted(link.value)) return null
  const around = word.slice(0, link.start) + word.slice(link.end)
  return /[\p{L}\p{N}#@]/u.test(around) ? null : link
}

/**
 * Words that the file, too, shows as a link: not "end.In", which is a sentence without a blank, and none with "]", such as
 * "![](https://a.org/b.png)".
 */
const shownInFiles = /^[^\w\]]*(?:https?:\/\/|www\.|\w[^/\]@]*@)[^\]]+$/

/** Addresses in pasted text become links. */
export function linkPasted(type: MarkType, isWanted: (address: string) => boolean): Plugin {
  return new Plugin({
    appendTransaction([first], before, { doc, selection, tr }) {
      if (first?.getMeta('uiEvent') !== 'paste') return null
      const linked = new Transform(doc)
      const pasted = changedPart(before.doc, doc)
      doc.nodesBetween(pasted.from, pasted.to, (block, position) => {
        if (!block.isTextblock) return true
        // Behind the caret goes on what stood there before.
        const written = selection.$from.parent === block ? selection.$from.parentOffset : block.content.size
        const text = block.textBetween(0, written, null, ' ')
        if (block.type.spec.code || readDefinition(text)) return false
        for (const { 0: word, index } of text.matchAll(/\S+/g)) {
          const link = shownInFiles.test(word) ? linkInWord(word, isWanted) : null
          if (!link) continue
          const start = position + 1 + index + link.start
          const end = start + link.value.length
          if (!isQuoted(doc, start, end)) linked.addMark(start, end, type.create({ href: link.href }))
        }
        return false
      })
      if (!linked.docChanged) return null

      // One step for all: hundreds of them would keep the person waiting.
      const { from, to } = changedPart(doc, linked.doc)
      tr.step(new ReplaceStep(from, to, linked.doc.slice(from, to)))
      return tr.setSelection(Selection.fromJSON(tr.doc, selection.toJSON()))
    },
  })
}

/** Beside an address one writes outside the link. */
export function leaveAddress(type: MarkType): Plugin {
  return new Plugin({
    appendTransaction(_transactions, _before, { selection: { empty, $from }, storedMarks, tr }) {
      const link = empty && !storedMarks && type.isInSet($from.marks())
      return link && isAddressOf($from.nodeBefore ?? $from.nodeAfter, link) ? tr.removeStoredMark(type) : null
    },
  })
}

/** Whoever mends an address has text there again, which becomes a link as any other that is typed. */
export function unlinkMended(type: MarkType): Plugin {
  return new Plugin({
    appendTransaction(transactions, { doc: before, selection }, { selection: { $from }, tr }) {
      const { node, offset } = $from.parent.childBefore($from.parentOffset)
      const link = node && type.isInSet(node.marks)
      if (!link || isAddressOf(node, link) || !transactions.map(causeOf).every(isTyping)) return null
      const start = $from.start() + offset
      const former = start < before.content.size ? before.nodeAt(start) : null
      // What is written in place of a whole address is a name for it.
      const isNamed = !selection.empty && selection.from <= start
      if (isNamed || !former || !link.isInSet(former.marks) || !isAddressOf(former, link)) return null
      return tr.removeMark(start, start + node.nodeSize, type)
    },
  })
}

/** An address that is marked as code is a link no longer. */
export function unlinkCode(type: MarkType): Plugin {
  return new Plugin({
    appendTransaction(transactions, _before, { doc, tr }) {
      for (const step of transactions.flatMap(({ steps }) => steps)) {
        if (!(step instanceof AddMarkStep) || step.mark.type.name !== 'code') continue
        doc.nodesBetween(step.from, step.to, (node, position) => {
          const link = type.isInSet(node.marks)
          if (link && isAddressOf(node, link)) tr.removeMark(position, position + node.nodeSize, link)
        })
      }
      return tr.docChanged ? tr : null
    },
  })
}

/** Whether the text is the address to which it leads, and no other words. */
function isAddressOf(node: Node | null, link: Mark): boolean {
  return find(node?.text ?? '')[0]?.href === link.attrs.href
}
