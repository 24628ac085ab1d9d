import { Extension, type Extensions } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { PastedBlocks } from '@/editor/lists/PastedBlocks'
import { PastedLines } from '@/editor/lists/PastedLines'
import { PastedRows } from '@/editor/lists/PastedRows'
import { ForeignPaste } from '@/editor/paste/ForeignPaste'
import { MarkdownPaste } from '@/editor/paste/markdown/MarkdownPaste'
import { PastedWords } from '@/editor/paste/PastedWords'
import { readCopiedHtml } from '@/editor/paste/readCopiedHtml'
import { toOrdinaryHtml } from '@/shared/pageHtml/ordinaryHtml'

const CopiedHtml = Extension.create({
  name: 'copiedHtml',
  // With the same priority the one that is named last is asked first: this one gets what `ForeignPaste` has read.
  priority: 1,
  addProseMirrorPlugins: () => [new Plugin({ props: { transformPastedHTML } })],
})

/** Leaves out what copied HTML has for other programs alone. Formulas become words, and the rows of tables lines. */
function transformPastedHTML(html: string): string {
  const body = readCopiedHtml(toOrdinaryHtml(html))
  for (const row of body.querySelectorAll('tr')) joinCells(row)
  return body.innerHTML
}

/** Cells with lines of their own stay as they are. */
function joinCells(row: Element): void {
  const [first, ...others] = row.querySelectorAll(':scope > * > p:only-child')
  if (!first || others.length < row.childElementCount - 1) return
  for (const line of others) {
    first.append(first.textContent && line.textContent && ' ', ...line.childNodes)
    line.parentElement!.remove()
  }
}

/** What is pasted becomes what it is in a page, as far as a quick note has a place for it. */
export const capturePaste: Extensions = [
  CopiedHtml,
  ForeignPaste,
  PastedWords,
  MarkdownPaste,
  PastedLines,
  PastedBlocks,
  PastedRows,
]
