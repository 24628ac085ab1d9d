// @vitest-environment jsdom
import { Editor } from '@tiptap/core'
import { TextSelection } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'
import { expect, test, vi } from 'vitest'
import { pageExtensions } from '@/shared/pageHtml'
import { openTestWindow } from '@/store/testing/openTestWindow'
import type { EditorContext } from '../EditorContext'
import { CopiedText } from './CopiedText'
import { withoutSigns } from './copiedLines'
import { createOrdinaryClipboard } from './OrdinaryClipboard'
import { readCopiedHtml } from './readCopiedHtml'

const item = (line: string, below = '') => `<li><p>${line}</p>${below}</li>`
const task = (words: string, stored = 'completed="false"') =>
  `<li><div data-type="taskItemContent" id="a" ${stored}>${words}</div></li>`
const due = `start="dateTime:${Date.UTC(2027, 0, 11, 9)}"`

/** Copies what lies between two "|", or else the first cell. */
function copy(content: string) {
  openTestWindow()
  const clipboard = createOrdinaryClipboard({ documentId: null } as EditorContext)
  const { view, state } = new Editor({ extensions: [...pageExtensions, CopiedText, clipboard], content })
  const { tr } = state
  const ends: number[] = []
  state.doc.descendants(({ text = '' }, at) => {
    for (const { index } of text.matchAll(/\|/g)) ends.push(at + index - ends.length)
  })
  for (const end of ends) tr.delete(end, end + 1)
  const isCell = ends.length === 0
  view.dispatch(
    tr.setSelection(isCell ? CellSelection.create(tr.doc, 2) : TextSelection.create(tr.doc, ends[0]!, ends[1])),
  )
  return view.serializeForClipboard(view.state.selection.content())
}

test.each([
  [
    'their signs, ticks and dates',
    `<ul>${item('|a')}${task('b', `completed="true" ${due}`)}${task('c|')}</ul>`,
    '- a\n- [x] b 11 Jan 9AM\n- [ ] c',
  ],
  [
    'their numbers and indents',
    `<ol>${item('a')}${item('|b', `<ul>${item('c')}</ul>`)}${item('d|')}</ol>`,
    '2. b\n    - c\n3. d',
  ],
  [
    'no indent without the item above',
    `<ul>${item('a', `<ul>${item('|b')}${item('c')}</ul>`)}${item('d|')}</ul>`,
    '- b\n- c\n- d',
  ],
  ['nothing where it is one', `<ul>${task('|a', `completed="true" ${due}`)}${item('|b')}</ul>`, 'a\n'],
])('as plain text copied items have %s', (_name, content, text) => {
  vi.setSystemTime('2027-01-10')
  const copied = copy(content)
  expect(copied.text).toBe(text)
  expect(withoutSigns(text)).toBe(text.replace(/^ *(?:-|\d\.) (?:\[.\] )?| 11 Jan 9AM/gm, ''))
})

test('others see half a list with its numbers, and no sign where only nested items were copied', () => {
  const { dom } = copy(`<ol>${item('a')}${item('b', `<ol>${item('c')}${item('|d')}</ol>`)}${item('e|')}</ol>`)
  const shown = Array.from(dom.querySelectorAll('li'), ({ value, style }) => [value, style.listStyleType])
  expect(shown).toEqual([
    [2, 'none'],
    [2, ''],
    [0, ''],
  ])
})

test.each([
  ['words of their line', '<p>a</p>', ['span'], 'a'],
  ['lines', '<p>a</p><p>b</p>', ['p', 'p'], 'a\nb'],
  ['a list', `<ol>${item('a')}${item('b')}</ol>`, ['ol'], '1. a\n2. b'],
  ['a picture', '<img src="https://a.example/1.png" alt="a">', ['img'], 'a'],
])('others get a cell that is copied alone as %s', (_name, cell, elements, text) => {
  const copied = copy(`<table><tr><td>${cell}</td><td><p>1</p></td></tr></table>`)
  expect(Array.from(copied.dom.children, ({ localName }) => localName)).toEqual(elements)
  expect(copied.text).toBe(text)
})

test('others see an empty line, but not the one in which they write on', () => {
  const { dom } = copy('<p>|a</p><p></p><p>b</p><p>|c</p>')
  expect(Array.from(dom.children, ({ innerHTML }) => innerHTML)).toEqual(['a', '<br>', 'b', ''])
})

test('what was written in a mail beside the box and the date of a task comes back with it', () => {
  const { dom } = copy(`<ul>${task('|a', `completed="true" ${due}`)}${task('b|')}</ul>`)
  const corrected = dom.innerHTML.replace('☑ </', 'Please ☑&nbsp;</').replace('AM</', 'AM to Bob</')
  const lines = readCopiedHtml(corrected).querySelectorAll('li')
  expect(Array.from(lines, ({ textContent }) => textContent)).toEqual(['Please a to Bob', 'b'])
})
