import { maxBy } from 'lodash-es'
import { exitCode, joinForward } from '@tiptap/pm/commands'
import { Selection, TextSelection, type Command, type EditorState, type Transaction } from '@tiptap/pm/state'
import { writeOutElements } from './writeOutElements'

/** What Tab adds in a block that has no indents yet, and how wide those of others are. */
const INDENT = '   '
const widths = [2, 3, 4, 8]

/** The text of the block with the selection. `from` and `to` are offsets in that text. */
interface Code {
  text: string
  /** Where the text begins in the page. */
  start: number
  from: number
  to: number
}

function selectedCode({ selection: { $from, $to } }: EditorState): Code | null {
  if (!$from.parent.type.spec.code || !$from.sameParent($to)) return null
  return { text: $from.parent.textContent, start: $from.start(), from: $from.parentOffset, to: $to.parentOffset }
}

/** Makes a command for a selection within one block of code. If `change` returns false, the key is passed on. */
function inCode(change: (code: Code, transaction: Transaction) => unknown): Command {
  return (state, dispatch) => {
    const code = selectedCode(state)
    if (!code) return false
    const { tr } = state
    if (change(code, tr) === false) return false
    dispatch?.(tr.scrollIntoView())
    return true
  }
}

function lineStart(text: string, offset: number): number {
  return text.slice(0, offset).lastIndexOf('\n') + 1
}

/** The starts of the lines between two offsets, the last one first. */
function lineStarts(text: string, first: number, to: number): number[] {
  const breaks = [...text.slice(first, to).matchAll(/\n/g)]
  return [first, ...breaks.map(({ index }) => first + index + 1)].reverse()
}

function select(transaction: Transaction, from: number, to: number): void {
  transaction.setSelection(TextSelection.create(transaction.doc, from, to))
}

/** One step of the indents in the code: as many blanks as most lines begin further in than the one before. */
function blanksOf(text: string): string {
  const indents = text.split('\n').flatMap(line => (line.trim() && !line.startsWith('\t') ? /^\s*/.exec(line)![0] : []))
  const steps = indents.map(({ length }, at) => Math.abs(length - (indents[at - 1]?.length ?? 0)))
  const width = maxBy(widths, each => steps.filter(step => step === each).length)!
  return steps.includes(width) ? ' '.repeat(width) : INDENT
}

export function wrapSelection(opening: string, closing: string): Command {
  return inCode(({ start, from, to }, transaction) => {
    if (from === to) return false
    transaction.insertText(closing, start + to).insertText(opening, start + from)
    return select(transaction, start + from + 1, start + to + 1)
  })
}

export const indent = inCode(({ text, start, from, to }, transaction) => {
  const step = /^\t/m.test(text) ? '\t' : blanksOf(text)
  if (from === to) return transaction.insertText(step)
  // A selection that begins at the end of a line does not include that line.
  const first = text[from] === '\n' ? from + 1 : lineStart(text, from)
  const lines = lineStarts(text, first, to)
  for (const line of lines) transaction.insertText(step, start + line)
  return select(transaction, start + from + (first < from ? step.length : 0), start + to + lines.length * step.length)
})

export const outdent = inCode(({ text, start, from, to }, transaction) => {
  const { length: width } = blanksOf(text)
  for (const line of lineStarts(text, lineStart(text, from), to)) {
    const [blanks] = /^(?:\t|[^\S\n\t]*)/.exec(text.slice(line, Math.min(line + width, to)))!
    if (blanks) transaction.delete(start + line, start + line + blanks.length)
  }
})

/** Ctrl+A selects the code. Pressed again, it is passed on and selects the whole page. */
export const selectCode = inCode(({ text, start, from, to }, transaction) => {
  return (from > 0 || to < text.length) && select(transaction, start, start + text.length)
})

/**
 * Backspace behind the indent of a line joins the line with the one above. In the first line it only removes the
 * indent.
 */
export const deleteIndent = inCode(({ text, start, from, to }, transaction) => {
  const line = lineStart(text, from)
  return (
    from === to &&
    /^\s+$/.test(text.slice(line, from)) &&
    transaction.delete(start + Math.max(0, line - 1), start + from)
  )
})

export const keepIndent = inCode(({ text, from, to }, transaction) => {
  const [blanks] = /^\s*/.exec(text.slice(lineStart(text, from), from))!
  return from === to && blanks !== '' && transaction.insertText(`\n${blanks}`)
})

/** Turns selected code into paragraphs, one for each line. The engine would put all lines into one paragraph. */
export function separateCodeLines(transaction: Transaction): void {
  const { doc, selection } = transaction
  const { schema } = doc.type
  const blocks: { text: string; position: number }[] = []
  doc.nodesBetween(selection.from, selection.to, (block, position) => {
    if (block.type.spec.code) blocks.push({ text: block.textContent, position })
    return !block.isTextblock
  })
  for (const { text, position } of blocks.toReversed()) {
    const lines = text.split('\n').map(line => schema.node('paragraph', null, line ? schema.text(line) : undefined))
    transaction.replaceWith(position, position + text.length + 2, lines)
  }
  if (!blocks.length || !(selection instanceof TextSelection)) return
  // Adjusts the selection: a line break takes one position, the border between two paragraphs two.
  const [anchor, head] = [selection.anchor, selection.head].map(place =>
    blocks.reduce((moved, { text, position }) => {
      return moved + text.slice(0, Math.max(0, place - position - 1)).split('\n').length - 1
    }, place),
  )
  select(transaction, anchor!, head!)
}

export const codeToParagraphs = inCode((_code, transaction) => separateCodeLines(transaction))

/**
 * Backspace at the start of code below a text turns the code into paragraphs. The engine would join all of its lines
 * with the last line of the text.
 */
export const separateLines: Command = (state, dispatch) => {
  const code = selectedCode(state)
  if (!code || code.to > 0 || !code.text.includes('\n')) return false
  const above = state.doc.resolve(code.start - 1).nodeBefore
  return !!above?.textContent && !above.type.spec.code && codeToParagraphs(state, dispatch)
}

/** Delete at the end of a line above code joins only the first line of the code with it. */
export const joinFirstLine: Command = (state, dispatch) => {
  const { schema, selection, tr } = state
  const { $from, from } = selection
  const { content, type } = $from.parent
  const isText = !type.spec.code && content.size > 0
  if (!isText || $from.parentOffset < content.size || !joinForward(state)) return false

  const $code = Selection.findFrom(tr.doc.resolve($from.after()), 1)!.$from
  const [line = '', ...others] = $code.parent.type.spec.code ? $code.parent.textContent.split('\n') : []
  if (!others.length) return false
  tr.delete($code.pos, $code.pos + line.length + 1)
  if (line) tr.insert(from, schema.text(line))
  dispatch?.(tr.setSelection(TextSelection.create(tr.doc, from)).scrollIntoView())
  return true
}

/** Backspace at the start of a line below code joins the line with the code. */
export const joinCodeAbove: Command = (state, dispatch) => {
  const { $from, empty } = state.selection
  const isAtStart = empty && $from.depth > 0 && $from.parentOffset === 0 && $from.parent.type.name !== 'heading'
  return isAtStart && joinWithCode(state, $from.before(), dispatch)
}

/** Delete at the end of code joins the line below with it. */
export const joinLineBelow: Command = (state, dispatch) => {
  const { $from, empty } = state.selection
  const isAtEnd = empty && $from.parent.type.spec.code && $from.parentOffset === $from.parent.content.size
  return Boolean(isAtEnd) && joinWithCode(state, $from.after(), dispatch)
}

/** Writes out the links and formulas of the line; the engine would drop them. */
function joinWithCode({ tr }: EditorState, border: number, dispatch: Parameters<Command>[1]): boolean {
  const { nodeBefore: code, nodeAfter: line } = tr.doc.resolve(border)
  if (!code?.type.spec.code || !code.content.size || !line?.isTextblock || line.type.spec.code) return false
  const $line = tr.doc.resolve(border + 1)
  writeOutElements(tr, { $from: $line, $to: $line })
  dispatch?.(tr.join(border).scrollIntoView())
  return true
}

/** The third Enter at the end of the code leaves the block and removes the two empty lines. */
export const leaveAfterEmptyLines: Command = (state, dispatch) => {
  const code = selectedCode(state)
  if (!code || code.from !== code.text.length) return false
  const { text, start } = code
  const firstBreak = text.indexOf('\n', text.trimEnd().length)
  if (firstBreak < 0 || firstBreak === text.lastIndexOf('\n')) return false
  return exitCode(
    state,
    dispatch && (transaction => dispatch(transaction.delete(start + firstBreak, start + text.length))),
  )
}

export const leaveAtPageEnd: Command = (state, dispatch) => {
  const code = selectedCode(state)
  if (!code || code.from !== code.text.length) return false
  const { $from } = state.selection
  return $from.indexAfter(-1) === $from.node(-1).childCount && exitCode(state, dispatch)
}
