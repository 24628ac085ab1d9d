import { parseHTML } from 'linkedom'
import { EditorState, TextSelection } from '@tiptap/pm/state'
import { expect, test } from 'vitest'
import { pageSchema, readPageHtml, writePageHtml } from '@/shared/pageHtml'
import { changeDocumentTo } from './changeDocumentTo'

const CARET = '|'
const schema = pageSchema()

function read(html: string) {
  const parse = (text: string) => parseHTML(`<html><body>${text}</body></html>`).document.body
  return readPageHtml(html, schema, parse)
}

/** Changes one text into another. "|" is the caret, before and after the change. */
function change(before: string, after: string): { html: string; steps: number } {
  const marked = EditorState.create({ doc: read(before) })
  let caret = 0
  marked.doc.descendants((node, pos) => void (node.text?.includes(CARET) && (caret = pos + node.text.indexOf(CARET))))
  const clean = marked.apply(marked.tr.delete(caret, caret + 1))
  const state = clean.apply(clean.tr.setSelection(TextSelection.create(clean.doc, caret)))

  const { tr } = state
  changeDocumentTo(tr, read(after))
  expect(writePageHtml(tr.doc)).toBe(after)
  return { html: writePageHtml(tr.insertText(CARET).doc), steps: tr.steps.length - 1 }
}

const list = (...items: string[]) => `<ul>${items.map(item => `<li><p>${item}</p></li>`).join('')}</ul>`

test.each([
  { name: 'nothing', before: '<p>a|b</p>', after: '<p>ab</p>', caret: '<p>a|b</p>', steps: 0 },
  { name: 'a line above', before: '<p>a|b</p>', after: '<p>x</p><p>ab</p>', caret: '<p>x</p><p>a|b</p>', steps: 1 },
  {
    name: 'words on both sides of the caret',
    before: '<p>one</p><p>t|wo</p><p>three</p>',
    after: '<p>ones</p><p>two</p><p>threes</p>',
    caret: '<p>ones</p><p>t|wo</p><p>threes</p>',
    steps: 2,
  },
  { name: 'text right at the caret', before: '<p>a|</p>', after: '<p>ab</p>', caret: '<p>a|b</p>', steps: 1 },
  { name: 'one of equal letters', before: '<p>aa|</p>', after: '<p>aaa</p>', caret: '<p>aa|a</p>', steps: 1 },
  {
    name: 'items around that of the caret',
    before: list('a', 'b|', 'c'),
    after: list('x', 'a', 'b', 'd'),
    caret: list('x', 'a', 'b|', 'd'),
    steps: 2,
  },
  { name: 'the kind of the line', before: '<h1>a|b</h1>', after: '<p>ab</p>', caret: '<p>a|b</p>', steps: 1 },
  {
    name: 'what its line is',
    before: '<p>a</p><p>b|c</p>',
    after: '<p>a</p>' + list('bc'),
    caret: '<p>a</p>' + list('b|c'),
    steps: 1,
  },
  {
    name: 'the place of its line',
    before: '<p>ab|</p><p>c</p><p>d</p>',
    after: '<p>c</p><p>d</p><p>ab</p>',
    caret: '<p>c</p><p>d</p><p>ab|</p>',
    steps: 2,
  },
  {
    name: 'where its line is broken',
    before: '<p>one two|</p>',
    after: '<p>one</p><p>two</p>',
    caret: '<p>one</p><p>two|</p>',
    steps: 1,
  },
  {
    name: 'where its line is broken, and what stands there then,',
    before: '<p>one two three|</p>',
    after: '<p>one pasted</p><p>lines two three</p>',
    caret: '<p>one pasted</p><p>lines two three|</p>',
    steps: 1,
  },
  {
    name: 'the rest of its line, which is broken right there,',
    before: '<p>one tw| three</p>',
    after: '<p>one tw</p><p>new three</p>',
    caret: '<p>one tw|</p><p>new three</p>',
    steps: 1,
  },
  {
    name: 'the line to which it belongs',
    before: '<p>one</p><p>t|wo</p>',
    after: '<p>onetwo</p>',
    caret: '<p>onet|wo</p>',
    steps: 1,
  },
  { name: 'everything', before: '<p>a|b</p>', after: list('c') + '<p></p>', caret: list('|c') + '<p></p>', steps: 1 },
])('the caret stays in its words when $name changes', ({ before, after, caret, steps }) => {
  expect(change(before, after)).toEqual({ html: caret, steps })
})
