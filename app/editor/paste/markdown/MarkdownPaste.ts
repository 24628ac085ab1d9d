import { Extension } from '@tiptap/core'
import { Fragment, Slice, type Node } from '@tiptap/pm/model'
import { Plugin, PluginKey, Selection, type Transaction } from '@tiptap/pm/state'
import { Mapping } from '@tiptap/pm/transform'
import { nextNumber } from '../../lists/listNumbers'
import { leaveToEngine } from '../pasting'
import { staysBeforeWords } from '../staysBesideWords'
import { isWritten } from './isWritten'
import { readMarkdownLines } from './readMarkdownLines'
import { toParagraphs } from './toParagraphs'

/**
 * Turns pasted or dropped markdown into lists, headings, code, quotes and tables. It is pasted as paragraphs first,
 * which are then replaced.
 */
export const MarkdownPaste = Extension.create({
  name: 'markdownPaste',

  addProseMirrorPlugins() {
    let isRead = true
    return [
      new Plugin({
        key: new PluginKey('markdownPaste'),
        props: {
          // Keeps the empty lines, which the engine would drop. In markdown they separate blocks, in letters paragraphs.
          clipboardTextParser(text, $context, isPlain, { state: { selection } }) {
            const { schema } = $context.doc.type
            const isAbove = staysBeforeWords(selection, $context)
            const all = toParagraphs(text, schema)
            const lines = isAbove ? all : withoutLineEnd(all)
            const blocks = isPlain ? null : readMarkdownLines(lines, schema)
            if (isPlain || !(blocks || emptyLineBetween.test(text))) return leaveToEngine
            // A list or code has lines of its own, below the words behind which it is pasted, and above those before which.
            const isOwn = (block?: Node) => block && block.type.name !== 'paragraph' && lines.length > 1
            const emptyLine = schema.nodes.paragraph!.create()
            const above = isOwn(blocks?.[0]) && $context.parentOffset > 0 ? [emptyLine] : []
            const below = isOwn(blocks?.at(-1)) && isAbove ? [emptyLine] : []
            return Slice.maxOpen(Fragment.from([...above, ...lines, ...below]))
          },
          handleDOMEvents: {
            paste: (_view, { clipboardData }) => {
              isRead = isWritten(clipboardData)
            },
            drop: (view, { dataTransfer }) => {
              isRead = view.dragging === null && isWritten(dataTransfer)
            },
          },
        },
        appendTransaction(transactions, _before, { doc, tr }) {
          const event: unknown = transactions[0]?.getMeta('uiEvent')
          const pasted = (event === 'paste' || event === 'drop') && isRead ? pastedPart(transactions) : null
          if (!pasted) return null
          // The line behind whose words it was pasted stays what it is, and so does that before whose words it ends.
          const [$start, $end] = [doc.resolve(pasted.from), doc.resolve(pasted.to)]
          const from = $start.parent.isTextblock && $start.parentOffset > 0 ? $start.after() : pasted.from
          const endsInWords = $end.parent.isTextblock && $end.parentOffset < $end.parent.content.size
          const to = endsInWords ? $end.before() : pasted.to
          const runs = findParagraphs(doc, from, to)
          // The numbers of several lines tell by themselves whether they are those of a list.
          const isOneLine = runs.length === 1 && runs[0]!.paragraphs.length === 1
          for (const run of runs.reverse()) replaceRun(tr, run, isOneLine ? nextNumber(doc, run.start) : undefined)
          return tr.docChanged ? tr : null
        },
      }),
    ]
  },
})

const emptyLineBetween = /\S[ \t]*(?:\r\n?|\n)[ \t]*(?:\r\n?|\n)\s*\S/

/** Whole lines are copied with their last line end, which begins no other line. */
function withoutLineEnd(lines: Node[]): Node[] {
  return lines.length > 1 && lines.at(-1)!.childCount === 0 ? lines.slice(0, -1) : lines
}

/** Where it stands after the changes that followed from it. */
function pastedPart([first, ...others]: readonly Transaction[]): { from: number; to: number } | null {
  const pasted = first!.changedRange()
  const later = new Mapping(others.flatMap(({ mapping }) => mapping.maps))
  return pasted && { from: later.map(pasted.from, -1), to: later.map(pasted.to) }
}

interface Run {
  start: number
  end: number
  paragraphs: Node[]
}

/** The paragraphs in this part of the page, grouped by those that directly follow each other. */
function findParagraphs(doc: Node, from: number, to: number): Run[] {
  const runs: Run[] = []
  doc.nodesBetween(from, to, (node, position, parent) => {
    if (node.type.name !== 'paragraph' || parent?.type.name === 'listItem') return !node.isTextblock
    const last = runs.at(-1)
    const end = position + node.nodeSize
    if (last?.end !== position) runs.push({ start: position, end, paragraphs: [node] })
    else {
      last.end = end
      last.paragraphs.push(node)
    }
    return false
  })
  return runs
}

function replaceRun(transaction: Transaction, { start, end, paragraphs }: Run, due?: number): void {
  const { doc, selection } = transaction
  const blocks = readMarkdownLines(paragraphs, doc.type.schema, due)
  if (!blocks) return
  const $start = doc.resolve(start)
  // A heading in a cell would make HTML of the whole table in its file.
  const isLineInCell = paragraphs.length === 1 && Boolean($start.parent.type.spec.tableRole)
  const isAllowed = $start.parent.canReplace($start.index(), $start.index() + paragraphs.length, Fragment.from(blocks))
  if (isLineInCell || !isAllowed) return

  const hasCaret = selection.from > start && selection.from < end
  transaction.replaceWith(start, end, blocks)
  if (!hasCaret) return
  const newEnd = start + Fragment.from(blocks).size
  transaction.setSelection(Selection.near(transaction.doc.resolve(newEnd), -1))
}
