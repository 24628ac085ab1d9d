import { EditorState, TextSelection, type Command } from '@tiptap/pm/state'
import { expect, test } from 'vitest'
import { pageSchema } from '@/shared/pageHtml'
import * as code from './codeCommands'

/**
 * "|" is the caret, two of them enclose a selection, and "¶" separates blocks. Answers null if the key is passed on.
 */
function run(command: Command, marked: string): string | null {
  const schema = pageSchema()
  const doc = schema.node('doc', null, schema.node('codeBlock', null, schema.text(marked.replaceAll('|', ''))))
  const from = marked.indexOf('|') + 1
  let state = EditorState.create({
    doc,
    selection: TextSelection.create(doc, from, Math.max(from, marked.lastIndexOf('|'))),
  })
  if (!command(state, transaction => (state = state.apply(transaction)))) return null

  const { selection, tr } = state
  if (!selection.empty) tr.insertText('|', selection.to)
  tr.insertText('|', selection.from)
  return tr.doc.textBetween(0, tr.doc.content.size, '¶')
}

test.each<[string, Command, string, string | null]>([
  ['Tab indents at the caret', code.indent, 'a|b', 'a   |b'],
  ['Tab indents every selected line', code.indent, 'a|b\nc\nd|e', '   a|b\n   c\n   d|e'],
  ['Tab keeps whole lines selected', code.indent, '|a\n|b', '|   a\n   |b'],
  ['Tab leaves the line at whose end the selection begins', code.indent, 'a|\nb|', 'a|\n   b|'],
  ['Shift-Tab takes one unit at most', code.outdent, '     a|b', '  a|b'],
  ['Shift-Tab keeps the selection over its text', code.outdent, ' |   a\n\tb\nc|', '|a\nb\nc|'],
  ['Shift-Tab is used up without an indent', code.outdent, 'a|', 'a|'],
  ['Tab adds what the code uses', code.indent, 'a\n    b\n|', 'a\n    b\n    |'],
  ['or a tab', code.indent, 'a\n\tb\n|', 'a\n\tb\n\t|'],
  ['Shift-Tab takes that away', code.outdent, 'a\n    b\n        c|', 'a\n    b\n    c|'],
  ['also where other lines begin with tabs', code.outdent, '\ta\n    b\n        c|', '\ta\n    b\n    c|'],
  ['Enter begins as the line before', code.keepIndent, ' \t  a|', ' \t  a\n \t  |'],
  ['Enter without an indent is the usual one', code.keepIndent, 'a|', null],
  ['the third Enter leaves the block', code.leaveAfterEmptyLines, '   a\n   \n   |', '   a¶|'],
  ['the second does not', code.leaveAfterEmptyLines, 'a\n|', null],
  ['Backspace behind an indent joins the lines', code.deleteIndent, 'a\n   |b', 'a|b'],
  ['Backspace stays inside the block', code.deleteIndent, '  |a', '|a'],
  ['code that becomes text keeps its lines', code.codeToParagraphs, 'a\n\nb|c', 'a¶¶b|c'],
  ['a bracket wraps the selection', code.wrapSelection('(', ')'), '|abc|', '(|abc|)'],
  ['a bracket alone is typed', code.wrapSelection('(', ')'), 'a|', null],
  ['selecting all takes the code first', code.selectCode, 'a|b', '|ab|'],
  ['and then the page', code.selectCode, '|ab|', null],
])('%s', (_name, command, before, after) => {
  expect(run(command, before)).toBe(after)
})
