import { writeFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Editor } from '@tiptap/core'
import type { Plugin as EnginePlugin, PluginKey, Transaction } from '@tiptap/pm/state'
import type { KeyInput, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { pageSchema } from '@/shared/pageHtml'
import { boxOf } from './harness/boxOf'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { openPage } from './harness/openPage'
import { type Application, startApplication } from './harness/startApplication'

let application: Application
let page: Page
const openAddress = vi.fn<(address: string) => void>()

beforeAll(async () => {
  application = await startApplication({
    files: { 'Plan.md': 'one', 'Other.md': 'two', 'Scans/paper.pdf': '' },
    answers: { openAddress },
  })
  await openFirstVault(application.page)
  await ready()
})
afterAll(() => application.remove())

async function ready(): Promise<void> {
  page = application.page
  await exposeServices(page)
}

async function open(title: string): Promise<void> {
  await openPage(page, title)
  // By then the caret is where the page puts it.
  await page.waitForSelector('.ProseMirror-focused')
}

const storedContent = (title: string) =>
  page.evaluate(name => window.services.entities.page.list().find(({ title }) => title === name)?.content, title)
const file = (title: string) => readFile(join(application.folder, `${title}.md`), 'utf8')

/** Tasks as markdown writes them; ids are made anew each time. */
function readable(html: string): string {
  return html
    .replace(/ (?:data-)?id="[^"]*"/g, '')
    .replace(
      /<div data-type="taskItemContent" completed="(true|false)"([^>]*)>/g,
      (_, done, rest) => `[${done === 'true' ? 'x' : ' '}${rest}] `,
    )
    .replace(/<\/div>/g, '')
    .replace(/<a [^>]*href="([^"]*)">/g, '<a $1>')
}

/** Gives the open page another text. The caret stands at "|"; between two of them lies the selection. */
async function write(text: string): Promise<void> {
  const content = text.replace(/\[( |x)([^\]]*)\] ([^<]*)/g, (_, done, rest, words) => {
    return `<div data-type="taskItemContent" id="${crypto.randomUUID()}" completed="${done === 'x'}"${rest}>${words}</div>`
  })
  await page.evaluate(async html => {
    const { editor } = document.querySelector('.ProseMirror') as unknown as { editor: Editor }
    const { entities, tabs } = window.services
    editor.view.dom.blur()
    await entities.page.update({ id: tabs.activeTab()!.entityId, content: html, updateId: crypto.randomUUID() })

    const positions: number[] = []
    editor.state.doc.descendants((node, pos) => {
      for (const { index } of node.text?.matchAll(/\|/g) ?? []) positions.push(pos + index)
    })
    const { tr } = editor.state
    for (const position of positions.toReversed()) tr.delete(position, position + 1)
    editor.view.dispatch(tr.setMeta('addToHistory', false))
    const [from = 1, to = from + 1] = positions
    editor.commands.setTextSelection({ from, to: to - 1 })
    editor.view.focus()
    // So long after it the engine puts the selection back once more, and a key pressed before would be lost.
    await new Promise(resolve => setTimeout(resolve, 20))
  }, content)
}

/** Names of keys, with modifiers before them, and text in quotes. */
async function press(...keys: string[]): Promise<void> {
  for (const key of keys) {
    if (key.startsWith('"')) await page.keyboard.type(key.slice(1, -1))
    else {
      const names = key.split('+') as KeyInput[]
      for (const name of names.slice(0, -1)) await page.keyboard.down(name)
      await page.keyboard.press(names.at(-1)!)
      for (const name of names.slice(0, -1)) await page.keyboard.up(name)
    }
  }
}

async function paste(text: string, type: string | string[] = 'text/plain'): Promise<void> {
  // Whoever pastes presses a key first, by which the editor learns where the caret went.
  await page.keyboard.press('Control')
  await page.evaluate(
    (data, formats) => {
      const clipboardData = new DataTransfer()
      for (const format of formats) clipboardData.setData(format, data)
      const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
      document.querySelector('.ProseMirror')!.dispatchEvent(event)
    },
    text,
    [type].flat(),
  )
}

/** Copies or cuts the selection and pastes it: where it was, at the start of a line, or over the lines up to another. */
async function moveByClipboard(type: 'copy' | 'cut', to = ''): Promise<void> {
  await page.keyboard.press('Control')
  await page.$eval(
    '.ProseMirror',
    (element, type, lines) => {
      const { editor } = element as unknown as { editor: Editor }
      const clipboardData = new DataTransfer()
      const send = (name: string) =>
        element.dispatchEvent(new ClipboardEvent(name, { clipboardData, bubbles: true, cancelable: true }))
      send(type)
      const starts: number[] = []
      editor.state.doc.descendants(({ text }, position) => void (text && lines.includes(text) && starts.push(position)))
      if (starts.length) editor.commands.setTextSelection({ from: starts[0]!, to: starts.at(-1)! })
      send('paste')
    },
    type,
    to,
  )
}

const shown = (index = 0) =>
  page.$$eval('.ProseMirror', (elements, at) => (elements[at] as unknown as { editor: Editor }).editor.getHTML(), index)
const expectShown = (html: string) => eventually(async () => expect(readable(await shown())).toBe(html))

test('the editor stores pages as everybody else reads them', async () => {
  await open('Plan')
  const marks = await page.evaluate(() => {
    const { editor } = document.querySelector('.ProseMirror') as unknown as { editor: Editor }
    return { marks: Object.keys(editor.schema.marks), nodes: Object.keys(editor.schema.nodes).sort() }
  })
  const { marks: known, nodes } = pageSchema()
  expect(marks).toEqual({ marks: Object.keys(known), nodes: Object.keys(nodes).sort() })
})

const item = (...lines: string[]) => lines.map(line => `<li>${line}</li>`).join('')
const grid = (...rows: string[][]) => {
  const cells = rows.map(row => `<tr>${row.map(cell => `<td><p>${cell}</p></td>`).join('')}</tr>`)
  return `<table><tbody>${cells.join('')}</tbody></table>`
}
const pageLink = '<inline-document-link title="Plan"></inline-document-link>'

test.each([
  // Tasks
  { keys: ['"[ ] milk"'], on: '<p>|</p>', gives: `<ul>${item('[ ] milk')}</ul><p></p>` },
  {
    keys: ['"```sh"', 'Enter', '"ls"'],
    on: `<ul>${item('<p>a</p>', '<p>|</p>')}</ul><p></p>`,
    gives: `<ul>${item('<p>a</p>')}</ul><pre><code class="language-sh">ls</code></pre><p></p>`,
  },
  {
    keys: ['"```"', 'Enter', '"ls"'],
    on: `<ul>${item(`<p>a</p><ul>${item('<p>b</p>', '<p>|</p>')}</ul>`)}</ul><p></p>`,
    gives: `<ul>${item(`<p>a</p><ul>${item('<p>b</p>')}</ul>`)}</ul><pre><code>ls</code></pre><p></p>`,
  },
  {
    keys: ['" /code"', 'Enter', '"ls"'],
    on: `<ul>${item(`<p>a</p><ul>${item(`<p>b|</p><ul>${item('<p>c</p>')}</ul>`)}</ul>`)}</ul><p></p>`,
    gives: `<ul>${item(`<p>a</p><ul>${item(`<p>b </p><ul>${item('<p>c</p>')}</ul>`)}</ul>`)}</ul><pre><code>ls</code></pre><p></p>`,
  },
  {
    keys: ['"---b"'],
    on: `<ul>${item('[ ] a', '[ ] |', '[ ] c')}</ul><p></p>`,
    gives: `<ul>${item('[ ] a')}</ul><hr><p>b</p><ul>${item('[ ] c')}</ul><p></p>`,
  },
  { keys: ['"12. May"'], on: '<p>|</p>', gives: '<p>12. May</p>' },
  {
    keys: ['"2. c"'],
    on: `<ol>${item('<p>a</p>')}</ol><p>b</p><p>|</p>`,
    gives: `<ol>${item('<p>a</p>')}</ol><p>b</p><ol start="2">${item('<p>c</p>')}</ol><p></p>`,
  },
  ...['1. a', '- 450 EUR', '> 600', '# of rooms', '---'].map(typed => ({
    keys: [`"${typed}"`],
    on: '<table><tbody><tr><td><p>|</p></td></tr></tbody></table><p></p>',
    gives: `<table><tbody><tr><td><p>${typed.replace('>', '&gt;')}</p></td></tr></tbody></table><p></p>`,
  })),
  { keys: ['"[x]"', 'Backspace'], on: '<p>|</p>', gives: '<p>[x]</p>' },
  { keys: ['"[ ]"'], on: '<p>a |</p>', gives: '<p>a [ ]</p>' },
  {
    keys: ['Enter'],
    on: `<ul>${item('[x start="date:0"] a|b')}</ul><p></p>`,
    gives: `<ul>${item('[x start="date:0"] a', '[  start="date:0"] b')}</ul><p></p>`,
  },
  {
    keys: ['Enter'],
    on: `<ul>${item('[ ] a', '[ ] |', '[ ] b')}</ul><p></p>`,
    gives: `<ul>${item('[ ] a')}</ul><p></p><ul>${item('[ ] b')}</ul><p></p>`,
  },
  {
    keys: ['Enter'],
    on: `<ul>${item(`[ ] a<ul>${item('[ ] |')}</ul>`)}</ul><p></p>`,
    gives: `<ul>${item(`[ ] a<ul>${item('[ ] ', '[ ] ')}</ul>`)}</ul><p></p>`,
  },
  { keys: ['Backspace'], on: `<ul>${item('[ ] a', '[ ] |b')}</ul><p></p>`, gives: `<ul>${item('[ ] ab')}</ul><p></p>` },
  {
    keys: ['Shift+Tab'],
    on: `<ul>${item('[ ] a', '[ ] |b', '[ ] c|')}</ul><p></p>`,
    gives: `<ul>${item('[ ] a')}</ul><p>b</p><p>c</p><p></p>`,
  },
  { keys: ['Control+Shift+x'], on: `<ul>${item('[ ] a|')}</ul><p></p>`, gives: `<ul>${item('[x] a')}</ul><p></p>` },
  {
    keys: ['ArrowRight', '"x"'],
    on: `<ul>${item('[ start="date:0"] a|')}</ul><p>b</p>`,
    gives: `<ul>${item('[  start="date:0"] a')}</ul><p>xb</p>`,
  },
  { keys: ['Enter'], on: `<ul>${item('[x] |a')}</ul><p></p>`, gives: `<ul>${item('[ ] ', '[x] a')}</ul><p></p>` },
  {
    keys: ['Enter'],
    on: `<ul>${item('[ ] |', '[ ] a|', '[ ] b')}</ul><p></p>`,
    gives: `<ul>${item('[ ] ', '[ ] ', '[ ] b')}</ul><p></p>`,
  },
  {
    keys: ['Enter'],
    on: `<ul>${item('[ ] |a')}</ul><p>b|c</p><p></p>`,
    gives: `<ul>${item('[ ] ', '[ ] c')}</ul><p></p>`,
  },
  {
    keys: ['Control+Shift+8'],
    on: `<ul>${item('[ ] a|')}</ul><p></p>`,
    gives: `<ul>${item('[ ] a')}</ul><p></p>`,
  },
  {
    keys: ['Alt+t'],
    on: `<ul>${item('<p>a|b</p>')}</ul><p></p>`,
    gives: `<ul>${item('<p>ab</p>', '[ ] ')}</ul><p></p>`,
  },
  {
    keys: ['ArrowLeft', 'Enter', '"x"'],
    on: `<ul>${item(`<p>a${pageLink}|b</p>`)}</ul><p></p>`,
    gives: `<ul>${item('<p>a</p>', `<p>x${pageLink}b</p>`)}</ul><p></p>`,
  },
  { keys: ['Alt+t', '"x"'], on: '<p>a|b</p>', gives: `<p>a</p><ul>${item('[ ] x')}</ul><p>b</p>` },
  {
    keys: ['Alt+t'],
    on: '<p>|a</p><p></p><h2>b|</h2>',
    gives: `<ul>${item('[ ] a')}</ul><p></p><ul>${item('[ ] b')}</ul><p></p>`,
  },

  // Lists and headings
  {
    keys: ['Control+Shift+8'],
    on: `<h1>|a</h1><p>b</p><ul>${item('[ start="date:0"] c|')}</ul><p></p>`,
    gives: `<ul>${item('<p>a</p>', '<p>b</p>', '[  start="date:0"] c')}</ul><p></p>`,
  },
  {
    keys: ['Control+a', 'Control+Shift+7', 'Control+Shift+7'],
    on: '<p>a</p><p>b</p>',
    gives: '<p>a</p><p>b</p><p></p>',
  },
  {
    keys: ['Delete'],
    on: `<ul>${item('<p>a</p>')}</ul><p>|</p><ul>${item('<p>b</p>')}</ul><p></p>`,
    gives: `<ul>${item('<p>a</p>', '<p>b</p>')}</ul><p></p>`,
  },
  {
    keys: ['Enter', 'Enter', '"x"'],
    on: `<ol>${item('<p>a</p>', '<p>b|</p>', '<p>c</p>')}</ol><p></p>`,
    gives: `<ol>${item('<p>a</p>', '<p>b</p>')}</ol><p>x</p><ol start="3">${item('<p>c</p>')}</ol><p></p>`,
  },
  {
    keys: ['Enter', 'Enter', '"x"', 'Control+Alt+2'],
    on: `<ol start="3">${item('<p>a|</p>', '<p>b</p>')}</ol><p></p>`,
    gives: `<ol start="3">${item('<p>a</p>')}</ol><h2>x</h2><ol>${item('<p>b</p>')}</ol><p></p>`,
  },
  {
    keys: ['Control+Alt+2'],
    on: `<ol start="14">${item('<p>a</p>')}</ol><p>|b</p><ol start="15">${item('<p>c</p>')}</ol><p></p>`,
    gives: `<ol start="14">${item('<p>a</p>')}</ol><h2>b</h2><ol start="15">${item('<p>c</p>')}</ol><p></p>`,
  },
  {
    keys: ['Shift+Tab'],
    on: `<ol>${item('<p>a</p>', '<p>|b</p>', `<p>c|</p><ol>${item('<p>d</p>')}</ol>`, '<p>e</p>')}</ol><p></p>`,
    gives: `<ol>${item('<p>a</p>')}</ol><p>b</p><p>c</p><ol start="2">${item('<p>d</p>', '<p>e</p>')}</ol><p></p>`,
  },
  {
    keys: ['Shift+Tab'],
    on: `<ol>${item(`<p>a</p><ol>${item('<p>b</p>', '<p>|c</p>', '<p>d</p>')}</ol>`)}</ol><p></p>`,
    gives: `<ol>${item(`<p>a</p><ol>${item('<p>b</p>')}</ol>`, `<p>c</p><ol>${item('<p>d</p>')}</ol>`)}</ol><p></p>`,
  },
  {
    keys: ['Enter', '"b"'],
    on: `<ol>${item('<p>a|</p>')}</ol><p>x</p><ol start="2">${item('<p>c</p>')}</ol><p></p>`,
    gives: `<ol>${item('<p>a</p>', '<p>b</p>')}</ol><p>x</p><ol start="2">${item('<p>c</p>')}</ol><p></p>`,
  },
  {
    keys: ['Backspace', '"1. "'],
    on: `<ol>${item('<p>a</p>')}</ol><p>x</p><ol start="2">${item('<p>|b</p>', '<p>c</p>')}</ol><p></p>`,
    gives: `<ol>${item('<p>a</p>')}</ol><p>x</p><ol>${item('<p>b</p>', '<p>c</p>')}</ol><p></p>`,
  },
  {
    keys: ['"[]b"'],
    on: `<ul>${item('[ ] a')}</ul><p>|</p><ul>${item('[ ] c')}</ul><p></p>`,
    gives: `<ul>${item('[ ] a', '[ ] b', '[ ] c')}</ul><p></p>`,
  },
  {
    keys: ['Tab'],
    on: `<ul>${item(`<p>a</p><ul>${item('<p>b</p>')}</ul>`, '<p>|c</p>')}</ul><p></p>`,
    gives: `<ul>${item(`<p>a</p><ul>${item('<p>b</p>', '<p>c</p>')}</ul>`)}</ul><p></p>`,
  },
  { keys: ['Tab', '"x"'], on: `<ul>${item('<p>|a</p>')}</ul><p></p>`, gives: `<ul>${item('<p>xa</p>')}</ul><p></p>` },
  {
    keys: ['Backspace'],
    on: `<ul>${item(`<p>a</p><ul>${item('<p>b</p>')}</ul>`, `<p>|c</p><ul>${item('<p>d</p>')}</ul>`)}</ul><p></p>`,
    gives: `<ul>${item(`<p>a</p><ul>${item('<p>bc</p>', '<p>d</p>')}</ul>`)}</ul><p></p>`,
  },
  { keys: ['Backspace'], on: `<ul>${item('<p>a</p>')}</ul><p>|b</p>`, gives: `<ul>${item('<p>ab</p>')}</ul><p></p>` },
  {
    keys: ['Delete'],
    on: `<ul>${item(`<p>a|</p><ul>${item('<p>b</p>', '<p>c</p>')}</ul>`)}</ul><p></p>`,
    gives: `<ul>${item(`<p>ab</p><ul>${item('<p>c</p>')}</ul>`)}</ul><p></p>`,
  },
  {
    keys: ['Backspace', '"x"'],
    on: `<ul>${item(`<p>a</p><ul>${item(`<p>|b</p><ul>${item('<p>c</p>')}</ul>`, '<p>d</p>')}</ul>`)}</ul><p></p>`,
    gives: `<ul>${item(`<p>axb</p><ul>${item('<p>c</p>', '<p>d</p>')}</ul>`)}</ul><p></p>`,
  },
  {
    keys: ['Delete', '"x"'],
    on: `<ul>${item('[ ] a|')}</ul><p>b</p>`,
    gives: `<ul>${item('[ ] axb')}</ul><p></p>`,
  },
  {
    keys: ['"x"'],
    on: `<p>a|b</p><ul>${item(`<p>c|d</p><ul>${item('<p>e</p>')}</ul>`, '<p>f</p>')}</ul><p></p>`,
    gives: `<p>axd</p><ul>${item('<p>e</p>', '<p>f</p>')}</ul><p></p>`,
  },
  {
    keys: ['Delete'],
    on: `<ul>${item(`<p>a|b</p><ul>${item(`<p>c</p><ul>${item(`<p>d|e</p><ul>${item('<p>f</p>')}</ul>`)}</ul>`, '<p>g</p>')}</ul>`)}</ul><p></p>`,
    gives: `<ul>${item(`<p>ae</p><ul>${item('<p>f</p>', '<p>g</p>')}</ul>`)}</ul><p></p>`,
  },
  {
    keys: ['Delete'],
    on: `<ul>${item('<p>|a</p>', `<p>b</p><ul>${item(`<p>c</p><ul>${item('[x] d|e')}</ul>`, '<p>f</p>')}</ul>`)}</ul><p></p>`,
    gives: `<ul>${item(`[x] e<ul>${item('<p>f</p>')}</ul>`)}</ul><p></p>`,
  },
  {
    keys: ['Delete'],
    on: `<p>a|</p><ul>${item(`<p>b</p><ol>${item('<p>c</p>')}</ol>`, '<p>d</p>')}</ul><p></p>`,
    gives: `<p>ab</p><ol>${item('<p>c</p>')}</ol><ul>${item('<p>d</p>')}</ul><p></p>`,
  },
  {
    keys: ['Backspace', '"x"'],
    on: `<p>a</p><ul>${item(`<p>|b</p><ul>${item('<p>c</p>')}</ul>`, '<p>d</p>')}</ul><p></p>`,
    gives: `<p>a</p><p>xb</p><ul>${item('<p>c</p>', '<p>d</p>')}</ul><p></p>`,
  },
  {
    keys: ['Backspace', '"x"'],
    on: '<table><tr><td><p>a</p></td><td><p>b</p></td></tr></table><p>|c</p>',
    gives: '<table><tbody><tr><td><p>a</p></td><td><p>bx</p></td></tr></tbody></table><p>c</p>',
  },
  {
    keys: ['ArrowRight', '"x"'],
    on: '<table><tr><td><p>a |b|</p></td><td><p>c</p></td></tr></table><p></p>',
    gives: '<table><tbody><tr><td><p>a bx</p></td><td><p>c</p></td></tr></tbody></table><p></p>',
  },
  {
    keys: ['Delete', '"x"'],
    on: `<pre><code>a|</code></pre><ul>${item(`<p>b</p><ul>${item('<p>c</p>')}</ul>`)}</ul><p></p>`,
    gives: `<pre><code>a</code></pre><ul>${item(`<p>xb</p><ul>${item('<p>c</p>')}</ul>`)}</ul><p></p>`,
  },
  { keys: ['Backspace'], on: '<p>a</p><pre><code>|b\nc</code></pre><p></p>', gives: '<p>a</p><p>b</p><p>c</p><p></p>' },
  { keys: ['"```c++ a"'], on: '<p>|</p>', gives: '<pre><code class="language-cpp">a</code></pre><p></p>' },
  { keys: ['"```Python3 a"'], on: '<p>|</p>', gives: '<pre><code class="language-python">a</code></pre><p></p>' },
  {
    keys: ['Control+Alt+2'],
    on: '<p>|a</p><pre><code>b\nc|</code></pre>',
    gives: '<h2>a</h2><h2>b</h2><h2>c</h2><p></p>',
  },
  {
    keys: ['Control+Shift+8', '"x"'],
    on: '<pre><code>a\nb|c\nd</code></pre><p></p>',
    gives: `<p>a</p><ul>${item('<p>bxc</p>')}</ul><p>d</p><p></p>`,
  },
  {
    keys: ['Delete'],
    on: `<ul>${item('<p>a|</p>')}</ul><pre><code>b\nc\nd</code></pre><p></p>`,
    gives: `<ul>${item('<p>ab</p>')}</ul><pre><code>c\nd</code></pre><p></p>`,
  },
  {
    keys: ['"xy"'],
    on: '<p>a|b</p><pre><code>c|\nd\n e</code></pre>',
    gives: '<p>axy</p><pre><code>d\n e</code></pre><p></p>',
  },
  {
    keys: ['Enter', '"x"'],
    on: `<ul>${item('[ ] a|b')}</ul><pre><code class="language-js">c|d\ne</code></pre>`,
    gives: `<ul>${item('[ ] a', '[ ] xd')}</ul><pre><code class="language-js">e</code></pre><p></p>`,
  },
  {
    keys: ['"xy"'],
    on: `<pre><code>a|b</code></pre><ul>${item(`<p>c|d${pageLink}</p>`)}</ul>`,
    gives: `<pre><code>axy</code></pre><ul>${item(`<p>d${pageLink}</p>`)}</ul><p></p>`,
  },
  {
    keys: ['Backspace', '"x"'],
    on: `<pre><code>a</code></pre><p>|b ${pageLink}</p>`,
    gives: '<pre><code>axb Plan</code></pre><p></p>',
  },
  {
    keys: ['Delete', '"x"'],
    on: `<pre><code>a|</code></pre><p>b ${pageLink}</p>`,
    gives: '<pre><code>axb Plan</code></pre><p></p>',
  },
  {
    keys: ['Delete', '"x"'],
    on: `<ul>${item('<p>|a</p>', '<p>b|</p>')}</ul><p>c</p>`,
    gives: `<ul>${item('<p>x</p>')}</ul><p>c</p>`,
  },
  { keys: ['Shift+ArrowDown', 'Enter', '"x"'], on: '<p>|a</p><h2>b</h2>', gives: '<p></p><h2>xb</h2><p></p>' },
  {
    keys: ['Delete'],
    on: `<p>a|</p><ul>${item('[ ] b', '[ ] c')}</ul><p></p>`,
    gives: `<p>ab</p><ul>${item('[ ] c')}</ul><p></p>`,
  },
  {
    keys: ['Enter'],
    on: `<ul>${item('<p>a|b</p>', '<p>c|d</p>')}</ul><p></p>`,
    gives: `<ul>${item('<p>a</p>', '<p>d</p>')}</ul><p></p>`,
  },
  {
    keys: ['Shift+Tab'],
    on: `<blockquote><ul>${item('[ ] a', '[ ] |b')}</ul></blockquote><p></p>`,
    gives: `<blockquote><ul>${item('[ ] a')}</ul><p>b</p></blockquote><p></p>`,
  },
  {
    keys: ['Enter', 'Enter', '"x"'],
    on: '<blockquote><p>a|</p><p>b</p></blockquote><p></p>',
    gives: '<blockquote><p>a</p></blockquote><p>x</p><blockquote><p>b</p></blockquote><p></p>',
  },
  {
    keys: ['Backspace'],
    on: '<blockquote><p>a</p><p>|b</p><p>c</p></blockquote><p></p>',
    gives: '<blockquote><p>ab</p><p>c</p></blockquote><p></p>',
  },
  { keys: ['Backspace'], on: '<h1>|a</h1><p></p>', gives: '<p>a</p><p></p>' },
  { keys: ['Enter', '"b"'], on: '<p><strong>a|</strong></p>', gives: '<p><strong>a</strong></p><p>b</p>' },
  {
    keys: ['Alt+Shift+ArrowUp'],
    on: `<p>a</p><ol>${item('<p>|b</p>', '<p>c</p>')}</ol><p></p>`,
    gives: `<ol>${item('<p>b</p>')}</ol><p>a</p><ol>${item('<p>c</p>')}</ol><p></p>`,
  },
  {
    keys: ['Alt+Shift+ArrowUp'],
    on: `<p>a</p><ul>${item('<p>|b</p>', '<p>c</p>')}</ul><p>d|</p><p>e</p>`,
    gives: `<ul>${item('<p>b</p>', '<p>c</p>')}</ul><p>d</p><p>a</p><p>e</p>`,
  },
  {
    keys: ['Alt+Shift+ArrowUp', 'Alt+Shift+ArrowDown', '"x"'],
    on: '<table><tr><td><p>a</p></td><td><p>b|</p><p>c</p></td></tr></table><p></p>',
    gives: '<table><tbody><tr><td><p>a</p></td><td><p>c</p><p>bx</p></td></tr></tbody></table><p></p>',
  },
  {
    keys: ['Alt+Shift+ArrowDown', 'Control+z'],
    on: `<ul>${item(`<p>|a</p><ul>${item('<p>b</p>')}</ul>`, '<p>c</p>')}</ul><p></p>`,
    gives: `<ul>${item(`<p>a</p><ul>${item('<p>b</p>')}</ul>`, '<p>c</p>')}</ul><p></p>`,
  },

  {
    keys: ['Control+Backspace'],
    on: `<ul>${item('[ ] a', '[ ] |b')}</ul><p></p>`,
    gives: `<ul>${item('[ ] ab')}</ul><p></p>`,
  },
  { keys: ['Shift+Enter', '"x"'], on: '<p>a|b</p>', gives: '<p>a</p><p>xb</p>' },
  {
    keys: ['Control+c', 'Control+End', 'Control+v'],
    on: '<h2>|a|</h2><p></p>',
    gives: '<h2>a</h2><h2>a</h2><p></p>',
  },
  { keys: ['Control+c', 'Control+a', 'Control+v'], on: '<h2>|a|</h2><p>b</p>', gives: '<h2>a</h2><p></p>' },
  {
    keys: ['Control+c', 'End', 'Enter', 'Control+v'],
    on: `<ul>${item('[ start="date:0"] |a|')}</ul><p></p>`,
    gives: `<ul>${item('[  start="date:0"] a', '[  start="date:0"] a')}</ul><p></p>`,
  },

  { keys: ['"b"', 'Control+z', 'Control+Shift+z', 'Control+Shift+z'], on: '<p>a|</p>', gives: '<p>ab</p>' },

  // Marks
  {
    keys: ['End', '"."'],
    on: '<p>|a <a href="https://b.example">https://b.example</a></p>',
    gives: '<p>a <a https://b.example>https://b.example</a>.</p>',
  },
  {
    keys: ['End', 'Backspace', '"2"', 'Enter'],
    on: '<p>|a <a href="https://b.example/1">https://b.example/1</a></p>',
    gives: '<p>a <a https://b.example/2>https://b.example/2</a></p><p></p>',
  },
  {
    keys: ['End', 'ArrowLeft', 'ArrowLeft', '"1"', 'End', '" "'],
    on: '<p>|a <a href="https://b.example">https://b.example</a></p>',
    gives: '<p>a <a https://b.examp1le>https://b.examp1le</a> </p>',
  },
  {
    keys: ['"1"', 'Control+z', 'Control+Shift+z'],
    on: '<p><a href="https://b.com/">b|.com</a></p>',
    gives: '<p><a https://b1.com>b1.com</a></p>',
  },
  {
    keys: ['" "'],
    on: '<p><a href="https://b.example/cd">https://b.example/c|d</a></p>',
    gives: '<p><a https://b.example/c>https://b.example/c</a> d</p>',
  },
  {
    keys: ['" "', 'Backspace'],
    on: '<p><a href="https://ab.com/c">https://a|b.com/c</a></p>',
    gives: '<p><a https://ab.com/c>https://ab.com/c</a></p>',
  },
  {
    keys: ['Backspace', '"b"'],
    on: '<p>c <a href="mailto:a@b.org">a|@b.org</a></p>',
    gives: '<p>c <a mailto:b@b.org>b@b.org</a></p>',
  },
  {
    keys: ['"cx"', 'Home'],
    on: '<p>a <a href="http://notes.do">notes.do|</a></p>',
    gives: '<p>a notes.docx</p>',
  },
  {
    keys: ['", b"', 'Home'],
    on: '<p><a href="https://b.example/1">www.b.example|</a></p>',
    gives: '<p><a https://b.example/1>www.b.example,</a> b</p>',
  },
  {
    keys: ['Delete', 'Enter', 'End'],
    on: '<p><a href="https://b.example">https://b.example|</a></p><p>c</p>',
    gives: '<p><a https://b.example>https://b.example</a></p><p>c</p>',
  },
  {
    keys: ['Backspace', 'Backspace', '"b "', 'End'],
    on: '<p>a |user.name</p>',
    gives: '<p>b user.name</p>',
  },
  { keys: ['", b "'], on: '<p>a user.name|</p>', gives: '<p>a user.name, b </p>' },
  {
    keys: ['Control+Shift+8'],
    on: '<p>|a <a href="https://b.example">https://b.example</a></p><p><a href="https://b.example">c</a>|</p><p></p>',
    gives: `<ul>${item('<p>a <a https://b.example>https://b.example</a></p>', '<p><a https://b.example>c</a></p>')}</ul><p></p>`,
  },
  {
    keys: ['"a "'],
    on: '<p>|<a href="https://b.example">https://b.example</a></p>',
    gives: '<p>a <a https://b.example>https://b.example</a></p>',
  },
  {
    keys: ['"b"'],
    on: '<p>a <a href="https://b.example">|https://b.example|</a></p>',
    gives: '<p>a b</p>',
  },
  {
    keys: ['"ab c"'],
    on: '<p>|<a href="https://b.example">ab</a> d|</p>',
    gives: '<p>ab c</p>',
  },
  {
    keys: ['"c d"', 'End', '" e"', 'Home', '"a "'],
    on: '<p><a href="https://b.example">|b|</a></p>',
    gives: '<p>a <a https://b.example>c d</a> e</p>',
  },
  {
    keys: ['"c d"', 'Tab', '"e"'],
    on: `${grid(['<a href="https://b.example">|b|</a>', ''])}<p></p>`,
    gives: `${grid(['<a https://b.example>c d</a>', 'e'])}<p></p>`,
  },
  {
    keys: ['"c d"'],
    on: '<ul><li><div data-type="taskItemContent"><a href="https://b.example">|b|</a></div></li></ul><p></p>',
    gives: `<ul>${item('[ ] <a https://b.example>c d</a>')}</ul><p></p>`,
  },
  {
    keys: ['Tab', '"Bo Lind"'],
    on: `${grid(['a|', '<a href="mailto:ann@b.org">Ann Reed</a>'])}<p></p>`,
    gives: `${grid(['a', 'Bo Lind'])}<p></p>`,
  },
  {
    keys: ['"www.c.org d"'],
    on: '<p>a <a href="https://b.example">|b|</a></p>',
    gives: '<p>a <a http://www.c.org>www.c.org</a> d</p>',
  },
  {
    keys: ['"c d@e.org, f"'],
    on: '<p><a href="https://b.example">|b|</a></p>',
    gives: '<p><a https://b.example>c </a><a mailto:d@e.org>d@e.org</a>, f</p>',
  },
  {
    keys: ['"c"'],
    on: '<p><a href="https://b.example">https://b.example</a> <a href="https://b.example">b|</a></p>',
    gives: '<p><a https://b.example>https://b.example</a> <a https://b.example>bc</a></p>',
  },
  {
    keys: ['"[["'],
    on: '<p>a <a href="https://b.example">|b|</a></p>',
    gives: '<p>a <inline-document-link></inline-document-link></p>',
  },
  {
    keys: ['"s"'],
    on: '<p>a <a href="Plan.md">Plan|.md</a></p>',
    gives: '<p>a <a Plan.md>Plans.md</a></p>',
  },
  { keys: ['"a:https://b.org c"'], on: '<p>|</p>', gives: '<p>a:<a https://b.org>https://b.org</a> c</p>' },
  {
    keys: ['Backspace'],
    on: '<p>a <a href="https://b.org">|https://b.org</a></p>',
    gives: '<p>a<a https://b.org>https://b.org</a></p>',
  },
  {
    keys: ['"https://c.example"', 'Home', 'Control+z', 'Control+Shift+z'],
    on: '<p>a <a href="https://b.example">|https://b.example|</a></p>',
    gives: '<p>a <a https://c.example>https://c.example</a></p>',
  },
  {
    keys: ['Delete', '"c"'],
    on: '<p>a <a href="https://b.example">|https://b.example|</a></p>',
    gives: '<p>a c</p>',
  },
  {
    keys: ['Control+e'],
    on: '<p>|a <a href="https://b.example">https://b.example</a> <a href="https://b.example">c</a>|</p>',
    gives: '<p><code>a https://b.example <a https://b.example>c</a></code></p>',
  },
  { keys: ['"[it](https://a.example) x"'], on: '<p>|</p>', gives: '<p><a https://a.example>it</a> x</p>' },
  { keys: ['"2 * 3 * 4 *it* "'], on: '<p>|</p>', gives: '<p>2 * 3 * 4 <em>it</em> </p>' },
  { keys: ['"README.md a.com "'], on: '<p>|</p>', gives: '<p>README.md <a http://a.com>a.com</a> </p>' },
  {
    keys: ['"a.com, “b.com/c?d=e” a.md. ftp://e.com d.com!"', 'Enter', '"x"'],
    on: '<p>|</p>',
    gives:
      '<p><a http://a.com>a.com</a>, “<a http://b.com/c?d=e>b.com/c?d=e</a>” a.md. ftp://e.com <a http://d.com>d.com</a>!</p><p>x</p>',
  },
  {
    keys: ['"见https://a.org/。b.org"', 'Home'],
    on: '<p>|</p>',
    gives: '<p>见<a https://a.org/>https://a.org/</a>。<a http://b.org>b.org</a></p>',
  },
  { keys: ['"[f]: https://a.org "'], on: '<p>|</p>', gives: '<p>[f]: https://a.org </p>' },
  {
    keys: ['"done.It was.so Booking.com a.co/It klar.es "'],
    on: '<p>|</p>',
    gives: '<p>done.It was.so <a http://Booking.com>Booking.com</a> <a http://a.co/It>a.co/It</a> klar.es </p>',
  },
  { keys: ['" is"'], on: '<p>Booking.com|</p>', gives: '<p>Booking.com is</p>' },
  {
    keys: ['"`www.a.org/b` **www.b.org** c"'],
    on: '<p>|</p>',
    gives: '<p><code>www.a.org/b</code> <strong><a http://www.b.org>www.b.org</a></strong> c</p>',
  },
  {
    keys: Array.from('https://', () => 'Delete'),
    on: '<p><a href="https://b.com">|https://b.com</a></p>',
    gives: '<p><a https://b.com>b.com</a></p>',
  },
  { keys: ['"[it](some words)"'], on: '<p>|</p>', gives: '<p>[it](some words)</p>' },
  { keys: ['"[it](paper.pdf) x"'], on: '<p>|</p>', gives: '<p><a paper.pdf>it</a> x</p>' },
  { keys: ['"see [1](p.12) x"'], on: '<p>|</p>', gives: '<p>see [1](p.12) x</p>' },
  { keys: ['"[[paper.pdf]] x"'], on: '<p>|</p>', gives: '<p><a Scans/paper.pdf>paper.pdf</a> x</p>' },
  { keys: ['"![[paper.pdf]] x"'], on: '<p>|</p>', gives: '<p>![[paper.pdf]] x</p>' },
  { keys: ['"[[later.pdf]] x"'], on: '<p>|</p>', gives: '<p>[[later.pdf]] x</p>' },
  { keys: ['"a <kbd>Esc</kbd>b"'], on: '<p>|</p>', gives: '<p>a <kbd>Esc</kbd>b</p>' },
])('$keys on $on', async ({ keys, on, gives }) => {
  await write(on)
  await press(...keys)
  await expectShown(gives)
})

test.each([
  {
    name: 'an address links the selection',
    text: 'https://a.example',
    on: '<p>a <a href="http://b.com">|b.com|</a></p>',
    gives: '<p>a <a https://a.example>b.com</a></p>',
  },
  {
    name: 'also within the name of another link',
    text: 'https://a.example',
    on: '<p><a href="https://b.example">b |c|</a></p>',
    gives: '<p><a https://b.example>b </a><a https://a.example>c</a></p>',
  },
  {
    name: 'a newer line takes the place of one with the same address',
    text: 'a b@c.org 2',
    on: '<p>|a <a href="mailto:b@c.org">b@c.org</a> 1|</p>',
    gives: '<p>a <a mailto:b@c.org>b@c.org</a> 2</p>',
  },
  {
    name: 'so does that of a video',
    text: 'https://www.youtube.com/watch?v=dQw4w9WgXcQ',
    on: '<p>see |this| first</p>',
    gives: '<p>see <a https://www.youtube.com/watch?v=dQw4w9WgXcQ>this</a> first</p>',
  },
  {
    name: 'it takes the place of another one',
    text: 'https://a.example',
    on: '<p><a href="https://b.example">|https://b.example|</a></p>',
    gives: '<p><a https://a.example>https://a.example</a></p>',
  },
  {
    name: 'and of one with a path',
    text: 'https://a.example',
    on: '<p>see |b.com/c| first</p>',
    gives: '<p>see <a https://a.example>https://a.example</a> first</p>',
  },
  {
    name: 'and of words among which one stands',
    text: 'https://a.example',
    on: '<p>|see https://b.example first| c</p>',
    gives: '<p><a https://a.example>https://a.example</a> c</p>',
  },
  {
    name: 'but it links those before one',
    text: 'https://a.example',
    on: '<p>|this |https://b.example</p>',
    gives: '<p><a https://a.example>this </a>https://b.example</p>',
  },
  {
    name: 'it takes the place of a part of one',
    text: 'www.a.example',
    on: '<p><a href="https://b.example/c">https://|b.example|/c</a></p>',
    gives: '<p><a https://www.a.example/c>https://www.a.example/c</a></p>',
  },
  {
    name: 'a name with a dot is a word',
    text: 'Booking.com',
    on: '<p>|<a href="https://b.example">b</a> c|</p>',
    gives: '<p><a http://Booking.com>Booking.com</a></p>',
  },
  {
    name: 'words behind a link stay outside',
    text: '/c and d',
    on: '<p><a href="https://b.example">https://b.example|</a></p>',
    gives: '<p><a https://b.example/c>https://b.example/c</a> and d</p>',
  },
  {
    name: 'addresses among words become links, but not in code, nor where they define what a link leads to',
    text: 'https://a.example, `https://b.example` c.In d@e.com\n[f]: https://g.example',
    on: '<p>|</p>',
    gives:
      '<p><a https://a.example>https://a.example</a>, <code>https://b.example</code> c.In <a mailto:d@e.com>d@e.com</a></p>' +
      '<p>[f]: https://g.example</p>',
  },
  {
    name: 'addresses on lines of their own stay two',
    text: 'https://a.example\nhttps://b.example',
    on: '<p>|</p>',
    gives: '<p><a https://a.example>https://a.example</a></p><p><a https://b.example>https://b.example</a></p>',
  },
  {
    name: 'headings and header cells are bold without signs',
    text: '<h2 style="font-weight: 600">a</h2><h3>b <b>c</b></h3><table><tr><th><b>d</b></th></tr><tr><td><b>e</b></td></tr></table>',
    type: 'text/html',
    on: '<p>|</p>',
    gives:
      '<h2>a</h2><h3>b <strong>c</strong></h3>' +
      '<table><tbody><tr><th><p>d</p></th></tr><tr><td><p><strong>e</strong></p></td></tr></tbody></table><p></p>',
  },
  {
    name: 'words around a line break stay two',
    text: '<b>a</b><br>b',
    type: 'text/html',
    on: '<p>x|</p>',
    gives: '<p>x<strong>a</strong></p><p>b</p>',
  },
  {
    name: 'a message keeps its empty lines',
    text: '<span>a</span><br><br>b',
    type: 'text/html',
    on: '<p>|</p>',
    gives: '<p>a</p><p></p><p>b</p>',
  },
  {
    name: 'a mail keeps its empty lines',
    text: '<div dir="ltr">a<div><br></div><div>b</div></div><br><p>c</p>',
    type: 'text/html',
    on: '<p>|</p>',
    gives: '<p>a</p><p></p><p>b</p><p></p><p>c</p>',
  },
  {
    name: 'a quoted mail stays in its quote',
    text: '<div>a<br></div><blockquote type="cite"><div>b<br><br><b>c<br><br>d</b></div></blockquote><br class="Apple-interchange-newline">',
    type: 'text/html',
    on: '<p>|</p>',
    gives:
      '<p>a</p><blockquote><p>b</p><p></p><p><strong>c</strong></p><p></p><p><strong>d</strong></p></blockquote><p></p>',
  },
  {
    name: 'code that is only drawn as such keeps its indents',
    text: '<span style="white-space: pre">if a:\n  </span><span style="color: red; white-space: pre">b</span>',
    type: 'text/html',
    on: '<p>|</p>',
    gives: '<pre><code>if a:\n  b</code></pre><p></p>',
  },
  { name: 'a letter keeps its empty lines', text: 'a\n\nb\n', on: '<p>|</p>', gives: '<p>a</p><p></p><p>b</p>' },
  {
    name: 'lists keep their numbers, and a year begins none',
    text: 'born in\n1986. Then\n\n3. a\n\nb',
    on: '<p>|</p>',
    gives: `<p>born in</p><p>1986. Then</p><p></p><ol start="3">${item('<p>a</p>')}</ol><p>b</p>`,
  },
  {
    name: 'the list of a word processor is one',
    text: [
      ['level1', '·'],
      ['level2', '1)'],
      ['level1', '·'],
    ]
      .map(([level, sign], index) => {
        const drawn = `<span style='mso-list:Ignore'>${sign}<span>&nbsp; </span></span>`
        return `<p style='mso-list:l0 ${level} lfo1'><![if !supportLists]>${drawn}<![endif]>${index}<o:p></o:p></p>`
      })
      .join('\n'),
    type: 'text/html',
    on: '<p>|</p>',
    gives: `<ul>${item(`<p>0</p><ol>${item('<p>1</p>')}</ol>`, '<p>2</p>')}</ul><p></p>`,
  },
  {
    name: 'a list with boxes is one of tasks',
    text: '<ul><li><input type="checkbox" checked> <p>a</p><ul><li>b</li></ul></li></ul>',
    type: 'text/html',
    on: '<p>|</p>',
    gives: `<ul>${item(`[x] a<ul>${item('<p>b</p>')}</ul>`)}</ul><p></p>`,
  },
  {
    name: 'lines among tasks become tasks',
    text: 'b\nc',
    on: `<ul>${item('[ ] a|', '[ ] d')}</ul><p></p>`,
    gives: `<ul>${item('[ ] ab', '[ ] c', '[ ] d')}</ul><p></p>`,
  },
  {
    name: 'lines in a list are nested as far as they are indented',
    text: 'b:\n  c:\n    - d\n  e\n---- --\nf',
    on: `<ul>${item('[ ] a|', '<p>g</p>')}</ul><p></p>`,
    gives: `<ul>${item(`[ ] ab:<ul>${item(`[ ] c:<ul>${item('<p>d</p>')}</ul>`, '[ ] e')}</ul>`, '<p>---- --</p>', '[ ] f', '<p>g</p>')}</ul><p></p>`,
  },
  {
    name: 'but a single blank is a slip',
    text: 'b\n c',
    on: `<ul>${item('<p>|</p>')}</ul><p></p>`,
    gives: `<ul>${item('<p>b</p>', '<p> c</p>')}</ul><p></p>`,
  },
  {
    name: 'the first line keeps its distance from the words, and the last one goes on with those behind it',
    text: '  b\nc\n  d',
    on: `<ul>${item('<p>a|x</p>', '<p>e</p>')}</ul><p></p>`,
    gives: `<ul>${item('<p>a  b</p>', `<p>c</p><ul>${item('<p>dx</p>')}</ul>`, '<p>e</p>')}</ul><p></p>`,
  },
  {
    name: 'paragraphs of a web page become lines of a list',
    text: '<p>b</p><p>c</p>',
    type: 'text/html',
    on: `<ul>${item('[ ] a|', '[ ] d')}</ul><p></p>`,
    gives: `<ul>${item('[ ] ab', '[ ] c', '[ ] d')}</ul><p></p>`,
  },
  {
    name: 'so do those of a page here',
    text: '<p data-pm-slice="1 1 []">b</p><p>c</p>',
    type: 'text/html',
    on: `<ul>${item('[ ] a|', '[ ] d')}</ul><p></p>`,
    gives: `<ul>${item('[ ] ab', '[ ] c', '[ ] d')}</ul><p></p>`,
  },
  {
    name: 'a written link becomes one',
    text: 'a [b](https://a.example) c',
    on: '<p>|</p>',
    gives: '<p>a <a https://a.example>b</a> c</p>',
  },
  {
    name: 'one to a page, a file or a heading leads there, and not to the web',
    text: 'a [b](./c.md#d) [e](My%20plan.md) [f](#g) h[i](j.k)',
    on: '<p>|</p>',
    gives: '<p>a <a ./c.md#d>b</a> <a My%20plan.md>e</a> <a #g>f</a> h[i](j.k)</p>',
  },
  {
    name: 'one to a page by its name is one, and a name that no page has stays text',
    text: '- [[Plan#Costs|mine]]\n- ![[Other]] [[Missing]] `[[Plan]]`',
    on: '<p>|</p>',
    gives: `<ul>${item(
      '<p><inline-document-link oc="#Costs|mine" title="Plan"></inline-document-link></p>',
      '<p><inline-document-link preview="true" title="Other"></inline-document-link> [[Missing]] <code>[[Plan]]</code></p>',
    )}</ul><p></p>`,
  },
  {
    name: 'markdown becomes what it describes',
    text: '# a\n- b\n  - [x] **c**\n\nd\n```js\n- e\n\nf\n```',
    on: '<p>|</p>',
    gives:
      `<h1>a</h1><ul>${item(`<p>b</p><ul>${item('[x] <strong>c</strong>')}</ul>`)}</ul><p>d</p>` +
      '<pre><code class="language-js">- e\n\nf</code></pre><p></p>',
  },
  {
    name: 'links and code in one list are read',
    text: '- see [a](https://a.example/b)\n- run `c`',
    on: '<p>|</p>',
    gives: `<ul>${item('<p>see <a https://a.example/b>a</a></p>', '<p>run <code>c</code></p>')}</ul><p></p>`,
  },
  {
    name: 'whole lines go above the line at whose start they are put',
    text: '- a\n\nb\n',
    on: '<h1>|c</h1><p></p>',
    gives: `<ul>${item('<p>a</p>')}</ul><p>b</p><h1>c</h1><p></p>`,
  },
  {
    name: 'in a list, too',
    text: '- a\n',
    on: `<ul>${item('[x] |c')}</ul><p></p>`,
    gives: `<ul>${item('<p>a</p>', '[x] c')}</ul><p></p>`,
  },
  {
    name: 'before a task they are tasks',
    text: 'a\nb\n',
    on: `<ul>${item('[x] |c')}</ul><p></p>`,
    gives: `<ul>${item('[ ] a', '[ ] b', '[x] c')}</ul><p></p>`,
  },
  {
    name: 'code ends above the words before which it stands',
    text: '```\na\n```',
    on: '<p>b|c</p>',
    gives: '<p>b</p><pre><code>a</code></pre><p>c</p>',
  },
  {
    name: 'a list of a web page keeps apart from the words at both its ends',
    text: '<ul><li>a</li><li>b</li></ul>',
    type: 'text/html',
    on: '<p>x|y</p>',
    gives: `<p>x</p><ul>${item('<p>a</p>', '<p>b</p>')}</ul><p>y</p>`,
  },
  {
    name: 'numbered lists keep their numbers between others',
    text: '<ol start="14"><li>b</li></ol><p>c</p><ol start="15"><li>d</li></ol>',
    type: 'text/html',
    on: `<ol>${item('<p>a</p>', '<p>|</p>', '<p>e</p>')}</ol><p></p>`,
    gives: `<ol>${item('<p>a</p>', '<p>b</p>')}</ol><p>c</p><ol start="15">${item('<p>d</p>', '<p>e</p>')}</ol><p></p>`,
  },
  {
    name: 'and from an item',
    text: '<ul><li>a</li><li>b</li></ul>',
    type: 'text/html',
    on: `<ul>${item('[x] c|', '[ ] d')}</ul><p></p>`,
    gives: `<ul>${item('[x] c', '<p>a</p>', '<p>b</p>', '[ ] d')}</ul><p></p>`,
  },
  {
    name: 'a last line without its line break goes on with the words, which stay what they are',
    text: 'a\nb',
    on: `<ul>${item('[x start="date:0"] |c')}</ul><p></p>`,
    gives: `<ul>${item('[ ] a', '[x start="date:0"] bc')}</ul><p></p>`,
  },
  {
    name: 'so does a single one',
    text: '- a',
    on: '<p>|b</p>',
    gives: '<p>- ab</p>',
  },
  {
    name: 'signs that a web page shows as text are read in a list, too',
    text: '<div>- b</div><div>- `c`</div>',
    type: 'text/html',
    on: `<ul>${item('<p>a</p>', '<p>|</p>')}</ul><p></p>`,
    gives: `<ul>${item('<p>a</p>', '<p>b</p>', '<p><code>c</code></p>')}</ul><p></p>`,
  },
  {
    name: 'the line behind whose words it stands is not read as markdown, and those below are',
    text: 'c\n- d',
    on: '<p>24. a, b |</p>',
    gives: `<p>24. a, b c</p><ul>${item('<p>d</p>')}</ul><p></p>`,
  },
  {
    name: 'a date below a list is no item of it',
    text: '24. May',
    on: `<ol>${item('<p>a</p>')}</ol><p>|</p>`,
    gives: `<ol>${item('<p>a</p>')}</ol><p>24. May</p>`,
  },
  {
    name: 'the next item of a list goes on with it',
    text: '2. b',
    on: `<ol>${item('<p>a</p>')}</ol><p>|</p>`,
    gives: `<ol>${item('<p>a</p>', '<p>b</p>')}</ol><p></p>`,
  },
  {
    name: 'a date behind the words of an item keeps its day',
    text: '1. May',
    on: `<ul>${item('<p>a |</p>')}</ul><p></p>`,
    gives: `<ul>${item('<p>a 1. May</p>')}</ul><p></p>`,
  },
  {
    name: 'so do dates in an empty one',
    text: '24. May\n25. May',
    on: `<ol>${item('<p>a</p>', '<p>|</p>')}</ol><p></p>`,
    gives: `<ol>${item('<p>a</p>', '<p>24. May</p>', '<p>25. May</p>')}</ol><p></p>`,
  },
  {
    name: 'the number that an item has already is left out',
    text: '<span>2. <b>b</b></span>',
    type: 'text/html',
    on: `<ol>${item('<p>a</p>', '<p>|</p>')}</ol><p></p>`,
    gives: `<ol>${item('<p>a</p>', '<p><strong>b</strong></p>')}</ol><p></p>`,
  },
  {
    name: 'a list begins below the item behind whose words it stands',
    text: '- b\n- c',
    on: `<ul>${item('<p>a|</p>', '<p>d</p>')}</ul><p></p>`,
    gives: `<ul>${item('<p>a</p>', '<p>b</p>', '<p>c</p>', '<p>d</p>')}</ul><p></p>`,
  },
  {
    name: 'so does one of a code editor',
    text: '- b\n- c',
    type: ['text/plain', 'vscode-editor-data'],
    on: `<ul>${item('<p>a|</p>', '<p>d</p>')}</ul><p></p>`,
    gives: `<ul>${item('<p>a</p>', '<p>b</p>', '<p>c</p>', '<p>d</p>')}</ul><p></p>`,
  },
  {
    name: 'a whole line begins no other one in an item',
    text: 'b\n',
    on: `<ul>${item('[ ] a |', '[ ] c')}</ul><p></p>`,
    gives: `<ul>${item('[ ] a b', '[ ] c')}</ul><p></p>`,
  },
  {
    name: 'a line in a cell stays one, so that its file can hold the table',
    text: '# a\n',
    on: `${grid(['|'])}<p></p>`,
    gives: `${grid(['# a'])}<p></p>`,
  },
  {
    name: 'lines join the text at both ends',
    text: 'a\n\nb',
    on: '<p>x|y</p>',
    isPlain: true,
    gives: '<p>xa</p><p></p><p>by</p>',
  },
])('pasted: $name', async ({ text, type, on, isPlain, gives }) => {
  await write(on)
  if (isPlain) await page.keyboard.down('Shift')
  await paste(text, type)
  if (isPlain) await page.keyboard.up('Shift')
  await expectShown(gives)
})

test.each(['README.md', 'ARCHITECTURE.md', 'docs/backend.md', 'docs/sync.md'])(
  'pasted, %s has all its words and lines in the file, too',
  async name => {
    const text = await readFile(name, 'utf8')
    const lettersOf = (markdown: string) => {
      return markdown.split('\n').flatMap(line => line.replace(/[^\p{L}\p{N}]/gu, '') || [])
    }
    await write('<p>Above|</p><p>Below</p>')
    await paste(`\n${text}`)
    await eventually(async () => expect(lettersOf(await file('Plan'))).toEqual(lettersOf(`Above\n${text}\nBelow`)))
  },
)

test('where something fails while a text is pasted, its lines come in as they are, and it is reported', async () => {
  await write('<p>a|</p>')
  const reported = new Promise(resolve => page.once('pageerror', resolve))
  await page.$eval('.ProseMirror', element => {
    const { editor } = element as unknown as { editor: Editor }
    const Plugin = editor.state.plugins[0]!.constructor as typeof EnginePlugin
    const appendTransaction = ([change]: readonly Transaction[]) => {
      if (change!.getMeta('uiEvent') === 'paste') throw new Error('This is meant to fail')
      return null
    }
    editor.registerPlugin(new Plugin({ key: { key: 'failing$' } as unknown as PluginKey, appendTransaction }))
  })
  await paste('b\n- c')
  await page.$eval('.ProseMirror', element => {
    const { editor } = element as unknown as { editor: Editor }
    editor.unregisterPlugin('failing')
  })
  await expectShown('<p>ab</p><p>- c</p>')
  await reported
})

test.each([
  { copied: '```\na\nb\n```', on: '<p>x|</p><p>y</p>', gives: '<p>x</p>{code}<p>c</p><p>y</p>' },
  { copied: '```\na\nb\n```', on: '<p>x|</p><p></p><p>y</p>', gives: '<p>x</p>{code}<p>c</p><p>y</p>' },
  { copied: '<pre>a\nb</pre>', on: '<p>|</p><p>y</p>', gives: '{code}<p>c</p><p>y</p>' },
  { copied: '<pre>a\nb</pre>', on: '<h1>|y</h1><p></p>', gives: '{code}<h1>cy</h1><p></p>' },
  {
    copied: '<pre>a\nb</pre>',
    on: `${grid(['|', 'y'])}<p></p>`,
    gives: '<table><tbody><tr><td>{code}<p>c</p></td><td><p>y</p></td></tr></tbody></table><p></p>',
  },
])('whoever pastes code on $on writes on below it', async ({ copied, on, gives }) => {
  await write(on)
  await paste(copied, copied.startsWith('<') ? 'text/html' : 'text/plain')
  await press('"c"')
  await expectShown(gives.replace('{code}', '<pre><code>a\nb</code></pre>'))
})

test.each([
  { above: '', on: '<p>|</p><p>y</p>', gives: '{table}<p>d</p><p>y</p>' },
  {
    above: 'a\n',
    on: `<ul>${item('<p>x|</p>')}</ul><p></p>`,
    gives: `<ul>${item('<p>x</p>')}</ul><p>a</p>{table}<p>d</p>`,
  },
])('whoever pastes a table on $on writes on below it', async ({ above, on, gives }) => {
  await write(on)
  await paste(`${above}| b |\n|---|\n| c |`)
  await press('"d"')
  const table = '<table><tbody><tr><th><p>b</p></th></tr><tr><td><p>c</p></td></tr></tbody></table>'
  await expectShown(gives.replace('{table}', table))
})

test.each([
  { copied: '`b`', on: '<p>a |</p>', gives: '<p>a <code>b</code> c</p>' },
  {
    copied: '<i>b</i>',
    on: '<p><strong>a |</strong></p>',
    gives: '<p><strong>a </strong><em>b</em><strong> c</strong></p>',
  },
  {
    copied: '- a\n- b',
    on: '<p><strong>a|</strong></p>',
    gives: `<p><strong>a</strong></p><ul>${item('<p>a</p>', '<p>b c</p>')}</ul><p></p>`,
  },
  { copied: '`b`', on: '<p>a |</p>', key: 'Control+b', gives: '<p>a <code>b</code><strong> c</strong></p>' },
])('whoever pastes $copied on $on ($key) writes on in the style from before', async ({ copied, on, key, gives }) => {
  await write(on)
  if (key) await press(key)
  await paste(copied, copied.startsWith('<') ? 'text/html' : 'text/plain')
  await press('" c"')
  await expectShown(gives)
})

test('words that are dragged below the text stay where they are, and others go to its end', async () => {
  await write('<p>|word| a</p><p>b</p>')
  const [word, below] = [await boxOf(page, '.ProseMirror p'), await boxOf(page, '.editor-footer')]
  await page.mouse.move(word.x + 5, word.y + word.height / 2)
  await page.mouse.down()
  await page.mouse.move(below.x + 50, below.y + 50, { steps: 10 })
  await page.mouse.up()
  await page.waitForFunction(() => {
    return !(document.querySelector('.ProseMirror') as unknown as { editor: Editor }).editor.view.dragging
  })
  await page.$eval('.editor-footer', footer => {
    const dataTransfer = new DataTransfer()
    dataTransfer.setData('text/plain', 'c')
    const { x, y } = footer.getBoundingClientRect()
    const place = { clientX: x + 50, clientY: y + 50 }
    footer.dispatchEvent(new DragEvent('drop', { ...place, dataTransfer, bubbles: true, cancelable: true }))
  })
  await expectShown('<p>word a</p><p>bc</p>')
})

test.each(['https://b.example', 'https://www.youtube.com/watch?v=dQw4w9WgXcQ'])(
  'undo takes back %s, and not the words before it',
  async address => {
    await write('<p>|</p>')
    await press('"a "')
    await paste(address)
    await eventually(async () => expect(await shown()).toContain(address.slice(-9)))
    await press('Control+z')
    await expectShown('<p>a </p>')
  },
)

test('all addresses of a pasted text become links in one step, and come and go with it', async () => {
  await write('<p>a |</p><p>b</p>')
  const steps = await page.evaluateHandle(() => {
    const { editor } = document.querySelector('.ProseMirror') as unknown as { editor: Editor }
    const added: unknown[] = []
    editor.on('transaction', ({ appendedTransactions }) => {
      added.push(...appendedTransactions.flatMap(({ steps }) => steps))
    })
    return added
  })
  await paste('https://c.example\nd@e.org f\nhttps://g.example')
  const pasted =
    '<p>a <a https://c.example>https://c.example</a></p><p><a mailto:d@e.org>d@e.org</a> f</p>' +
    '<p><a https://g.example>https://g.example</a></p><p>b</p>'
  await expectShown(pasted)
  expect(await steps.evaluate(({ length }) => length)).toBe(1)
  await press('Control+z')
  await expectShown('<p>a </p><p>b</p>')
  await press('Control+Shift+z')
  await expectShown(pasted)
})

test('the dialog of a link also changes the address that stands there', async () => {
  await write('<p>a <a href="https://b.example">|https://b.example|</a></p>')
  await page.locator('button[aria-label="Link"]').click()
  await page.waitForSelector('input[aria-label="Address"]:focus')
  await press('Control+a', '"https://c.example"', 'Enter', '" d"')
  await expectShown('<p>a <a https://c.example>https://c.example</a> d</p>')
})

test.each([
  { name: 'the file that a link names, though it is not there', on: '<a href="Gone.pdf">|b|</a>', leadsTo: 'Gone.pdf' },
  { name: 'a file', typed: 'Scans/paper.pdf', leadsTo: 'Scans/paper.pdf' },
  { name: 'a page', typed: 'Other.md#Costs', leadsTo: 'Other.md#Costs' },
  { name: 'a file with signs in its name', typed: 'Bill #1.pdf', leadsTo: 'Bill%20%231.pdf' },
  { name: 'a file whose address was changed', typed: 'Bill%20%232.pdf', leadsTo: 'Bill%20%232.pdf' },
  { name: 'a mailbox', typed: 'a@b.md', leadsTo: 'mailto:a@b.md' },
  { name: 'a computer', typed: 'nas.local', leadsTo: 'https://nas.local' },
  { name: 'a file of a site', typed: 'example.com/a.pdf', leadsTo: 'https://example.com/a.pdf' },
])('the dialog of a link leads to $name', async ({ on = '|b|', typed, leadsTo }) => {
  await write(`<p>a ${on}</p>`)
  await page.locator('button[aria-label="Link"]').click()
  await page.waitForSelector('input[aria-label="Address"]:focus')
  if (typed) await press(`"${typed}"`)
  await press('Enter')
  await expectShown(`<p>a <a ${leadsTo}>b</a></p>`)
})

test('an address becomes a link when the page loses the focus, and is undone together with its words', async () => {
  await write('<p><a href="https://a.example/1">https://a.example/1|</a></p>')
  await press('"2"')
  await page.$eval('.ProseMirror', text => (text as HTMLElement).blur())
  await expectShown('<p><a https://a.example/12>https://a.example/12</a></p>')
  await page.focus('.ProseMirror')
  await press('Control+z')
  await expectShown('<p><a https://a.example/1>https://a.example/1</a></p>')
})

test('whoever mends an address with a sign that is composed writes on behind it', async () => {
  await write('<p>a <a href="https://b.example/c">https://b.example/|c</a></p>')
  const session = await page.createCDPSession()
  await session.send('Input.imeSetComposition', { text: '´', selectionStart: 1, selectionEnd: 1 })
  await eventually(async () => expect(await shown()).toContain('´c</a>'))
  await session.send('Input.insertText', { text: 'é' })
  await press('"d"', 'Home')
  await expectShown('<p>a <a https://b.example/édc>https://b.example/édc</a></p>')
})

test('whoever has pasted a new name for a link writes on behind it', async () => {
  await write('<p>a <a href="https://b.example">|b|</a></p>')
  await paste('c d')
  await press('" e"')
  await expectShown('<p>a <a https://b.example>c d</a> e</p>')
})

/** Writes a word as the keyboards of phones do, and those for Japanese. */
async function compose(...stages: string[]): Promise<void> {
  const session = await page.createCDPSession()
  for (const text of stages) {
    await session.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
    await eventually(async () =>
      expect(await page.$eval('.ProseMirror', ({ textContent }) => textContent)).toContain(text),
    )
  }
  await session.send('Input.insertText', { text: stages.at(-1)! })
}

test('a name that is composed takes the place of the former one', async () => {
  await write('<p>a <a href="https://b.example">|b|</a> c</p>')
  await compose('d', 'de', 'def')
  await expectShown('<p>a <a https://b.example>def</a> c</p>')
})

test.each([
  { what: 'tasks and a line', on: `<ul>${item('[ ] |a', '[ ] b')}</ul><p>c|</p>`, keys: [] },
  {
    what: 'items up to the end of a link',
    on: `<ul>${item('<p>|a</p>', '<p><a href="https://b.example">b|</a></p>')}</ul><p></p>`,
    keys: [],
  },
  { what: 'a page that ends with a picture', on: '<p>a</p><img src="/none.png"><p></p>', keys: ['Control+a'] },
  { what: 'a picture', on: '<img src="/none.png"><p>|a</p>', keys: ['Backspace'] },
])(
  'with $what selected, a composed word goes where a typed one does, and one undo takes it back',
  async ({ on, keys }) => {
    await write(on)
    const before = readable(await shown())
    await press(...keys, '"new"')
    const typed = readable(await shown())
    await write(on)
    await press(...keys)
    await compose('n', 'ne', 'new')
    await expectShown(typed)
    await press('Control+z')
    await expectShown(before)
  },
)

test('a click on a link opens it once, or the page whose file it names', async () => {
  const addresses = ['https://a.example/', 'Missing.md', 'mailto:b@example.org', 'Other.md']
  await write(addresses.map(address => `<p><a href="${address}">link</a></p>`).join(''))
  for (const link of await page.$$('.ProseMirror a')) await link.click()
  await eventually(() => expect(openAddress).toHaveBeenLastCalledWith('mailto:b@example.org'))
  expect(openAddress.mock.calls.flat()).toEqual(['https://a.example/', 'mailto:b@example.org'])
  await eventually(async () => expect(await page.title()).toBe('Other | velnor'))
  await open('Plan')

  await write('<p><a href="https://c.example/">li|nk</a></p>')
  await press('Alt+Enter')
  await eventually(() => expect(openAddress).toHaveBeenLastCalledWith('https://c.example/'))

  // It lies in another folder.
  await write('<p><a href="Old/paper.pdf">li|nk</a></p>')
  await press('Alt+Enter')
  const paper = join(application.folder, 'Scans/paper.pdf')
  await eventually(() => expect(openAddress).toHaveBeenLastCalledWith(paper))
})

test('a link leads to the heading that it names, in its own page and in another one', async () => {
  const lines = '<p>line</p>'.repeat(50)
  const content = `${lines}<h2>Next steps</h2>${lines}`
  const expectAtHeading = () =>
    page.waitForFunction(() => {
      const heading = document.querySelector('.ProseMirror h2')!
      const { top } = heading.getBoundingClientRect()
      return top > 0 && top < 300 && heading.contains(getSelection()!.anchorNode)
    })
  await write(`<p><a href="#next-steps">link</a></p>${content}`)
  await page.locator('.ProseMirror a').click()
  await expectAtHeading()

  const id = await page.evaluate(async content => {
    const { id } = await window.services.entities.page.create({ title: 'Guide', content })
    return id
  }, content)
  await write(`<p><inline-document-link id="${id}" oc="#Next steps"></inline-document-link></p>`)
  await page.locator('.ProseMirror .inline-document-link').click()
  await eventually(async () => expect(await page.title()).toBe('Guide | velnor'))
  await expectAtHeading()
  await open('Plan')
})

test('the page of a day that is linked from a folder belongs to My Day', async () => {
  await page.evaluate(async () => {
    const { entities, tabs } = window.services
    const projectId = await entities.folder.newFolder({ name: 'Trip' })
    const { id } = await entities.page.create({ title: 'Route', content: '<p></p>', projectId })
    await tabs.openTab(tabs.createNewTabObject(id, 'document'))
  })
  await page.waitForFunction(() => document.title.startsWith('Route'))
  await page.locator('.ProseMirror').click()
  await press('"[[tomorrow"', 'Enter')
  await page.waitForSelector('.ProseMirror .inline-document-link')
  const folders = await page.evaluate(() =>
    window.services.entities.page.list().flatMap(({ dailyDoc, projectId }) => (dailyDoc ? [projectId ?? null] : [])),
  )
  expect(new Set(folders)).toEqual(new Set([null]))
  await open('Plan')
})

test.each([
  {
    name: 'lines with their line break go above the line, and no task takes over what the other one is',
    on: `<ul>${item('[x] |a', '[ ] |b', '[ ] c')}</ul><p></p>`,
    to: 'c',
    gives: `<ul>${item('[x] a', '[ ] b', '[x] a', '[ ] c')}</ul><p></p>`,
  },
  {
    name: 'a line that takes the place of another leaves the next one as it is',
    on: `<ul>${item('[x] |a', '[ ] |b', '[ ] c', '[x] d')}</ul><p></p>`,
    to: 'cd',
    gives: `<ul>${item('[x] a', '[ ] b', '[x] a', '[x] d')}</ul><p></p>`,
  },
  {
    name: 'the last line of a nested list becomes an item like the one below',
    on: `<ul>${item(`<p>a</p><ul>${item('<p>|b</p>')}</ul>`, '<p>|c</p>')}</ul><p></p>`,
    to: 'c',
    gives: `<ul>${item(`<p>a</p><ul>${item('<p>b</p>')}</ul>`, '<p>b</p>', '<p>c</p>')}</ul><p></p>`,
  },
  {
    name: 'a line of a quote stays in the quote',
    on: '<blockquote><p>|a</p><p>|b</p></blockquote><p></p>',
    to: 'b',
    gives: '<blockquote><p>a</p><p>a</p><p>b</p></blockquote><p></p>',
  },
  {
    name: 'a part of a line is words',
    on: '<h2>a |*b*|</h2><p>c</p>',
    to: 'c',
    gives: '<h2>a *b*</h2><p>*b*c</p>',
  },
  {
    name: 'so is a whole line without its line break',
    on: `<ul>${item('[x] |a|')}</ul><h2>b</h2><p></p>`,
    to: 'b',
    gives: `<ul>${item('[x] a')}</ul><h2>ab</h2><p></p>`,
  },
  {
    name: 'what stands in a cell makes no table',
    on: `${grid(['|a</p><p>b|'])}<p>c</p>`,
    to: 'c',
    gives: `${grid(['a</p><p>b'])}<p>a</p><p>bc</p>`,
  },
  {
    name: 'a heading is words in a cell',
    on: `<h2>|a|</h2>${grid(['b'])}<p></p>`,
    to: 'b',
    gives: `<h2>a</h2>${grid(['ab'])}<p></p>`,
  },
])('copied here: $name', async ({ on, to, gives }) => {
  await write(on)
  await moveByClipboard('copy', to)
  await expectShown(gives)
})

test.each([
  [`<ul>${item('[ ] |a', '[x start="date:0"] |b')}</ul>`, `<ul>${item('[ ] a', '[ ] c')}</ul><p></p>`],
  ['<p>|a</p><h2>|b</h2>', '<p>a</p><p>c</p>'],
  ['<p>|a</p><blockquote><p>|b</p></blockquote>', '<p>a</p><p>c</p>'],
])('in %s, what the selection only touches gives nothing to what is written behind its copy', async (on, gives) => {
  await write(`${on}<p>d</p><p></p>`)
  await press('Control+c', 'Control+End', 'Control+v', '"c"')
  await expectShown(`${on.replaceAll('|', '')}<p>d</p>${gives}`)
})

test.each([
  `<ul>${item('<p>a|b</p>', '<p>c</p>')}</ul><pre><code>d|e\nf</code></pre><p></p>`,
  `<ul>${item('<p>a|b</p>')}</ul><pre><code>|c</code></pre><p></p>`,
  `<ul>${item('<p>|a</p>')}</ul><pre><code>|b</code></pre><p></p>`,
  '<p>|www.a.example |b</p>',
])('what is cut from %s is pasted back into its place', async on => {
  await write(on)
  await moveByClipboard('cut')
  await press('"x"')
  await expectShown(on.replace(/\|(?=[^|]*$)/, 'x').replace('|', ''))
})

test('cells that are cut are pasted back into their places', async () => {
  const table = '<table><tbody><tr><td><p>a</p></td><td><p>b</p></td></tr></tbody></table><p></p>'
  await write(table.replace('>a', '>a|'))
  await press('Shift+ArrowRight')
  await moveByClipboard('cut')
  await expectShown(table)
})

test.each([
  { name: 'one cell goes where the caret is', on: [['no. | x', 'b']], copied: [['1']], gives: [['no. 1^ x', 'b']] },
  {
    name: 'several fill empty cells',
    on: [
      ['a', '|'],
      ['b', ''],
    ],
    copied: [['1'], ['2']],
    gives: [
      ['a', '1'],
      ['b', '2^'],
    ],
  },
  {
    name: 'they get rows of their own where there are words',
    on: [
      ['a|', 'b'],
      ['c', 'd'],
    ],
    copied: [['1', '2']],
    gives: [
      ['a', 'b'],
      ['1', '2^'],
      ['c', 'd'],
    ],
  },
  {
    name: 'the table grows for them',
    on: [['a', '|']],
    copied: [
      ['1', '2'],
      ['3', '4'],
    ],
    gives: [
      ['a', '1', '2'],
      ['', '3', '4^'],
    ],
  },
])('cells that are pasted into a table: $name', async ({ on, copied, gives }) => {
  await write(`${grid(...on)}<p></p>`)
  const before = readable(await shown())
  await paste(grid(...copied), 'text/html')
  const pasted = readable(await shown())
  await press('"x"', 'Control+z')
  await expectShown(pasted)
  await press('Control+z')
  await expectShown(before)
  await paste(grid(...copied), 'text/html')
  await press('"^"')
  await expectShown(`${grid(...gives)}<p></p>`)
})

/** A table with one column. "#" stands before its name, and ":" on the sides as in markdown. */
const column = (...cells: string[]) => {
  const rows = cells.map(written => {
    const cell = written.startsWith('#') ? 'th' : 'td'
    const side = ['', ' style="text-align: right;"', ' style="text-align: center;"'][written.split(':').length - 1]
    return `<tr><${cell}${side}><p>${written.replace(/[#:]/g, '')}</p></${cell}></tr>`
  })
  return `<table><tbody>${rows.join('')}</tbody></table><p></p>`
}
const joined = (table: string) => table.replace(/<t[hd]/g, '$& colspan="2"')
const addRow = (place: string) => () => page.locator(`aria/Add row ${place}`).click()
const pasteColumn = (...cells: string[]) => {
  return () => paste(`<table>${cells.map(cell => `<tr><td ${cell}</td></tr>`).join('')}</table>`, 'text/html')
}

test.each([
  {
    name: 'is aligned as the lower of two that differ',
    on: column('#:a:', '1:', '2|'),
    act: () => press('Tab'),
    gives: column('#:a:', '1:', '2', ':'),
  },
  {
    name: 'is aligned as the one of two that is',
    on: column('#a:', '1|'),
    act: addRow('above'),
    gives: column('#a:', ':', '1'),
  },
  {
    name: 'above the header becomes the header',
    on: joined(column('#:a|:', '1:')),
    act: addRow('above'),
    gives: joined(column('#:', 'a:', '1:')).replace(/<th colspan="2"(.*?<\/th>)/, '<th$1<th$1'),
  },
  {
    name: 'that is pasted is aligned as its column',
    on: column('#a', '1|:'),
    act: pasteColumn('align="left">2', '>3'),
    gives: column('#a', '1:', '2:', '3:'),
  },
  {
    name: 'that is pasted stays on the left like the cells above it',
    on: column('#a', '1|'),
    act: pasteColumn('align="right">2', 'align="right">3'),
    gives: column('#a', '1', '2', '3'),
  },
  {
    name: 'that is pasted into an empty table stays aligned',
    on: column('#|', ''),
    act: pasteColumn('align="left">a', 'align="right">1'),
    gives: column('#a:', '1:'),
  },
])('a new row $name', async ({ on, act, gives }) => {
  await write(on)
  await act()
  await expectShown(gives)
  await press('Control+z')
  await expectShown(on.replace('|', ''))
})

test.each([
  { copied: '{picture}', on: '<p>a|</p><p>b</p>', gives: '<p>a</p>{picture}<p>x</p><p>b</p>' },
  { copied: '<p>c</p>{picture}', on: '<p>a|</p><p>b</p>', gives: '<p>ac</p>{picture}<p>x</p><p>b</p>' },
  {
    copied: '<p>c</p>{picture}',
    on: `<ul>${item('<p>a|</p>', '<p>b</p>')}</ul><p></p>`,
    gives: `<ul>${item('<p>a</p>')}</ul><p>c</p>{picture}<p>x</p><ul>${item('<p>b</p>')}</ul><p></p>`,
  },
  {
    copied: '![](https://a.example/1.png)\nb',
    on: '<p>|</p>',
    gives: '<image-component src="https://a.example/1.png" alt=""></image-component><p>bx</p>',
  },
])('whoever pastes $copied on $on writes on behind it', async ({ copied, on, gives }) => {
  const withPicture = (html: string) => html.replace('{picture}', '<img src="https://a.example/1.png">')
  await write(on)
  await paste(withPicture(copied), copied.startsWith('!') ? 'text/plain' : 'text/html')
  await press('"x"')
  await expectShown(withPicture(gives))
})

test('one cell of a spreadsheet is text in a sentence, and below a table one goes on writing', async () => {
  await write('<p>a | c</p>')
  await paste(grid(['b']), 'text/html')
  await press('"^"', 'End', 'Enter')
  await paste(grid(['d', 'e']), 'text/html')
  await press('"f"')
  await expectShown(`<p>a b^ c</p>${grid(['d', 'e'])}<p>f</p>`)
})

test('below a table that was pasted into a new page one goes on writing', async () => {
  await press('Control+n')
  await page.waitForSelector('.ProseMirror .is-editor-empty')
  await press('"Prices"', 'Enter')
  await eventually(async () => expect(await page.$eval(':focus', ({ ariaLabel }) => ariaLabel)).toBe('Prices'))
  await paste(grid(['a', 'b']), 'text/html')
  await press('"c"')
  await expectShown(`${grid(['a', 'b'])}<p>c</p>`)
})

test('a task that is cut out stays the same where it is put first; after that it is a copy', async () => {
  const taskIds = async () => Array.from((await shown()).matchAll(/"taskItemContent" id="([^"]*)"/g), match => match[1])
  await write(`<p>a|</p><ul>${item('[ ] b|')}</ul><p>c</p>`)
  const [id] = await taskIds()
  await press('Control+x', 'Control+End', 'Control+v', 'Control+v')
  const pasted = await taskIds()
  expect([pasted.length, pasted.indexOf(id), pasted.lastIndexOf(id)]).toEqual([2, 0, 0])
})

test('a page made from a template opens with the text of the template', async () => {
  await page.evaluate(async () => {
    const { entities, utils } = window.services
    const template = await entities.page.create({ title: 'Minutes', content: '<p>agenda</p>', template: true })
    await utils.page.createPageFromTemplate(template)
  })
  await eventually(async () =>
    expect([await page.title(), await shown()]).toEqual(['Minutes | velnor', '<p>agenda</p>']),
  )
})

test('what was typed last is kept when the page is left at once', async () => {
  await open('Plan')
  await write('<p>one|</p>')
  await press('" a"')
  await open('Other')
  await open('Plan')
  expect(await shown()).toBe('<p>one a</p>')

  await press('Control+End', '"b"', 'Control+w')
  await eventually(async () => expect(await file('Plan')).toBe('one ab\n'))
  await open('Plan')
  await press('Control+End', '"c"')
  await application.quit()
  expect(await file('Plan')).toBe('one abc\n')
  await application.start()
  await ready()
})

test('the arrow down leaves a title from its last line, wherever in it the caret is', async () => {
  await open('Other')
  await page.evaluate(title => {
    const { entities, tabs } = window.services
    return entities.page.update({ id: tabs.activeTab()!.entityId, title })
  }, 'Long '.repeat(40).trim())
  await page.locator('[aria-label="Title"]').click()
  const isInText = () => page.$eval('.ProseMirror', text => text === document.activeElement)
  await press('Control+Home', 'ArrowDown')
  expect(await isInText()).toBe(false)
  await press('Control+End', 'Home', 'ArrowDown')
  await eventually(async () => expect(await isInText()).toBe(true))
  await page.evaluate(() => {
    const { entities, tabs } = window.services
    return entities.page.update({ id: tabs.activeTab()!.entityId, title: 'Other' })
  })
})

test('lines that are pasted into a title go on in the text, as what they describe', async () => {
  await open('Plan')
  await write('<p></p>')
  await page.$eval('[aria-label="Title"]', field => {
    ;(field as HTMLTextAreaElement).select()
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', 'Plan\na\n- [ ] b')
    field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  })
  await page.waitForSelector('.ProseMirror:focus')
  await press('"c"')
  await expectShown(`<p>a</p><ul>${item('[ ] bc')}</ul><p></p>`)
})

test('the date of a task that is pasted over another one can be set', async () => {
  await open('Plan')
  await write(`<ul>${item('[ ] |a', '[ ] b|')}</ul><p></p>`)
  await press('Control+c', 'Control+v')
  await page.locator('li:last-child .task-date button').click()
  await page.locator('::-p-text(Tomorrow)').click()
  await eventually(async () => expect(readable(await shown())).toMatch(/\[ {2}start="date:\d+"\] b/))
})

test('who clicks behind the last word of a task, or on its date, goes on writing there', async () => {
  await open('Plan')
  await write(`<ul>${item('[ ] call', '[ start="date:0"] write')}</ul><p>|</p>`)
  const words = await boxOf(page, '.task-text')
  await page.hover('.task-text')
  await page.mouse.click(words.x + 40, words.y + words.height / 2)
  await press('" Ann"')
  await page.click('.has-date button')
  await page.waitForSelector('[role=menu]:focus')
  await press('" to Bob"')
  await expectShown(`<ul>${item('[ ] call Ann', '[  start="date:0"] write to Bob')}</ul><p></p>`)
})

test('a title is kept when its page is closed before the field is left', async () => {
  await open('Other')
  await page.locator('[aria-label="Title"]').click()
  await press('End', '" one"', 'Control+w')
  await eventually(async () => expect(await file('Other one')).toBe('two'))
})

test('two copies of a page and its file stay one text while somebody types', async () => {
  await open('Plan')
  await write('<p>one|</p>')
  await page.evaluate(() => {
    const { tabs } = window.services
    return tabs.splitRight(tabs.createNewTabObject(tabs.activeTab()!.entityId, 'document'))
  })
  await page.waitForFunction(() => document.querySelectorAll('.ProseMirror').length === 2)
  const [left, right] = await page.$$('.ProseMirror')

  await left!.click()
  await press('Control+End', '" left"')
  await right!.click()
  await press('Control+End', '" right"')
  await eventually(async () => expect(await file('Plan')).toBe('one left right\n'))

  // In one go: a file that somebody has only begun to write may be replaced meanwhile.
  writeFileSync(join(application.folder, 'Plan.md'), 'zero\none left right')
  for (const letter of ' and on') {
    await press(`"${letter}"`)
    await new Promise(resolve => setTimeout(resolve, 80))
  }
  const joined = '<p>zero</p><p>one left right and on</p>'
  await eventually(async () =>
    expect([await shown(0), await shown(1), await storedContent('Plan')]).toEqual([joined, joined, joined]),
  )
  await press('"!"')
  await eventually(async () => expect(await file('Plan')).toBe('zero\none left right and on!\n'))
})
