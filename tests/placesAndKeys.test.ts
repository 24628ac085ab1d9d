import type { Editor } from '@tiptap/core'
import type { KeyInput, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openFirstVault } from './harness/openFirstVault'
import { pressTogether } from './harness/pressTogether'
import { type Application, startApplication } from './harness/startApplication'

/*
 * What each key does in each place of a page, told by the words that went, came or moved.
 *
 * A place is a row of blocks, with "|" before or behind the one at whose edge the caret stands. `anyText` and
 * `anyPicture` stand for every kind below. Keys end with an "x", which shows where the hands are. No block has an "x".
 * To add a case, add its line to the table. What differs for one kind stands below the line for all.
 */

const texts: Record<string, string> = {
  text: '<p>first last</p>',
  heading: '<h2>first last</h2>',
  bullets: '<ul><li><p>first</p></li><li><p>last</p></li></ul>',
  numbers: '<ol><li><p>first</p></li><li><p>last</p></li></ol>',
  tasks:
    '<ul><li><div data-type="taskItemContent">first</div></li><li><div data-type="taskItemContent">last</div></li></ul>',
  quote: '<blockquote><p>first</p><p>last</p></blockquote>',
  code: '<pre><code>first\nlast</code></pre>',
  table:
    '<table><tr><th><p>first</p></th><th><p>top</p></th></tr><tr><td><p>low</p></td><td><p>last</p></td></tr></table>',
}
const pictures: Record<string, string> = {
  rule: '<hr>',
  picture: '<image-component id="harbour"></image-component>',
  diagram: '<mermaid-component expression="graph TD"></mermaid-component>',
  video: '<div data-youtube-video><iframe src="https://www.youtube-nocookie.com/embed/a"></iframe></div>',
}
const link = '<inline-document-link id="a" title="Plan"></inline-document-link>'
const blocks: Record<string, string> = {
  ...texts,
  ...pictures,
  line: '<p>walk home</p>',
  empty: '<p></p>',
  note: '<blockquote><p>call</p><p>back</p></blockquote>',
  listInQuote: '<blockquote><ul><li><p>call</p></li><li><p>back</p></li></ul></blockquote>',
  program: '<pre><code>call\nback</code></pre>',
  grid: '<table><tr><th><p>call</p></th></tr><tr><td><p>back</p></td></tr></table>',
  quotedGrid: '<blockquote><table><tr><th><p>call</p></th></tr><tr><td><p>back</p></td></tr></table></blockquote>',
  nested: '<ul><li><p>call</p><ul><li><p>back</p></li></ul></li></ul>',
  emptyCell: '<table><tr><th><p>call</p></th></tr><tr><td><p></p></td></tr></table>',
  formula: '<block-katex-component expression="a"></block-katex-component>',
  quotedPicture: '<blockquote><image-component id="harbour"></image-component><p>back</p></blockquote>',
  link: `<p>${link}</p>`,
  twoLinks: `<p>${link}${link}</p>`,
  linkInside: `<p>see ${link} now</p>`,
  event: '<p><inline-event id="a" name="Lunch"></inline-event></p>',
  issue: '<p><github-link id="a" url="https://github.com/a/b/issues/1"></github-link></p>',
}

const table: [place: string, keys: string, change: string][] = [
  // Tables are entered from either side; between code and a table there is a place for the caret. From outside they are selected whole, from a cell only up to its edge.
  ['anyText| grid', 'ArrowRight x', 'came: xcall'],
  ['code| grid', 'ArrowRight x', 'came: x'],
  ['code| grid', 'ArrowRight ArrowRight x', 'came: xcall'],
  ['anyText |grid', 'ArrowLeft x', 'came: lastx'],
  ['grid |line', 'ArrowLeft x', 'came: backx'],
  ['grid |heading', 'ArrowUp x', 'came: xback'],
  ['any| grid', 'ArrowDown x', 'came: callx'],
  ['table| grid', 'ArrowDown x', 'came: xcall'],
  ['code| grid', 'ArrowDown x', 'came: x'],
  ['anyPicture| grid', 'ArrowDown x', 'came: x'],
  ['grid| any', 'Shift+ArrowRight x', 'came: backx'],
  ['grid| any', 'Shift+ArrowDown x', 'came: backx'],
  ['any |grid', 'Shift+ArrowLeft x', 'came: xcall'],
  ['any |grid', 'Shift+ArrowUp x', 'came: xcall'],
  ['line grid| line', 'Control+Shift+End x', 'came: backx'],
  ['|table', 'Tab End Shift+ArrowRight x', 'came: topx'],
  ['|table', 'Tab End Control+Shift+ArrowRight x', 'came: topx'],
  ['|table', 'Shift+ArrowDown x', 'went: first low, came: x'],
  ['grid |anyText', 'Shift+ArrowLeft x', 'went: call back, came: x'],
  ['anyText| grid', 'Shift+ArrowRight x', 'went: call back, came: lastx'],
  ['grid |table', 'Shift+ArrowLeft x', 'came: xfirst'],
  ['table| grid', 'Shift+ArrowRight x', 'came: lastx'],
  ['grid |line', 'Shift+ArrowUp x', 'went: call back, came: x'],
  ['grid |line', 'Shift+ArrowUp Shift+ArrowDown x', 'came: xwalk'],
  ['grid |line', 'Shift+ArrowLeft Delete x', 'went: call back, came: xwalk'],
  ['line| grid', 'Shift+ArrowRight x', 'went: call back, came: homex'],
  ['line| grid', 'Shift+ArrowDown x', 'went: call back, came: homex'],
  ['line| grid', 'Control+Shift+ArrowRight x', 'went: call back, came: homex'],
  ['line| grid', 'Shift+ArrowRight Shift+ArrowLeft x', 'came: homex'],
  ['quotedGrid |line', 'Shift+ArrowLeft x', 'went: call back, came: x'],
  ['quotedGrid |line', 'Shift+ArrowUp Delete x', 'went: call back, came: xwalk'],
  ['quotedGrid |bullets', 'Shift+ArrowUp x', 'went: call back, came: x'],
  ['quotedGrid| line', 'Shift+ArrowRight x', 'came: backx'],
  ['line| quotedGrid', 'Shift+ArrowRight x', 'went: call back, came: homex'],
  ['line| quotedGrid', 'ArrowRight x', 'came: xcall'],
  ['quotedGrid |line', 'Backspace x', 'came: backx'],
  ['grid |line', 'Backspace x', 'came: backx'],
  ['line| grid', 'Delete x', 'came: xcall'],
  ['|table', 'End Delete x', 'came: firstx'],
  ['|table', 'ArrowDown Home Backspace x', 'came: xlow'],
  ['grid| line', 'Enter x', 'came: x'],
  ['grid| line', 'Tab x', 'came: x'],
  ['bullets| grid', 'ArrowLeft Shift+ArrowRight Shift+ArrowRight Control+c Control+v x', 'came: backx'],

  // Code is joined with the line below only from between the two.
  ['program| any', 'Backspace x', 'went: back, came: bacx'],
  ['program |anyText', 'Delete x', 'went: first, came: xirst'],
  ['program| line', 'Delete x', 'went: back walk, came: backxwalk, moved: home into codeBlock'],
  ['program |line', 'Backspace x', 'went: back walk, came: backxwalk, moved: home into codeBlock'],
  ['program| bullets', 'Delete x', 'came: xfirst'],
  ['program |line', 'Shift+ArrowUp Delete x', 'went: back, came: xwalk'],
  ['program |linkInside', 'Shift+ArrowUp Delete x', 'went: back, came: xsee'],
  ['program |tasks', 'Shift+ArrowUp Control+x x', 'went: back, came: xfirst'],
  ['|program', 'End Delete x', 'went: call back, came: callxback'],
  ['program| line', 'Enter Enter Enter x', 'came: x'],
  ['line| program', 'Delete x', 'went: home call, came: homexcall'],
  ['line |program', 'Backspace x', 'came: xcall, moved: call into paragraph back into paragraph'],
  ['line |program', 'Control+a x', 'went: call back, came: x'],

  // No line comes into a quote or leaves it by Delete. Backspace joins lines there, too.
  ['note| any', 'Delete x', 'came: xfirst'],
  ['note| anyPicture', 'Delete x', 'came: x'],
  ['listInQuote| any', 'Delete x', 'came: xfirst'],
  ['listInQuote| anyPicture', 'Delete x', 'came: x'],
  ['anyText| note', 'Delete x', 'came: xcall'],
  ['anyText| listInQuote', 'Delete x', 'came: xcall'],
  ['table| note', 'Delete x', 'came: lastx'],
  ['table| listInQuote', 'Delete x', 'came: lastx'],
  ['|note', 'End Delete x', 'went: call back, came: callxback'],
  ['|note', 'ArrowDown Home Backspace x', 'went: call back, came: callxback'],
  ['note |line', 'Backspace x', 'went: back walk, came: backxwalk, moved: home into blockquote'],
  ['line |note', 'Backspace x', 'came: xcall, moved: call into paragraph'],
  ['note| line', 'Enter Enter x', 'came: x'],

  // Links and mentions have a place for the caret on either side, where every letter is text.
  ['|link', 'x', 'came: x[inlineDocumentLink]'],
  ['|link', 'ArrowRight x', 'came: [inlineDocumentLink]x'],
  ['|link', 'ArrowRight g x', 'came: [inlineDocumentLink]gx'],
  ['|link', 'ArrowRight Space x', 'came: x'],
  ['|link', 'End x', 'came: [inlineDocumentLink]x'],
  ['link|', 'ArrowLeft x', 'came: x[inlineDocumentLink]'],
  ['link|', 'ArrowLeft Enter x', 'came: x[inlineDocumentLink]'],
  ['link |line', 'ArrowLeft x', 'came: [inlineDocumentLink]x'],
  ['line| link', 'ArrowDown x', 'came: [inlineDocumentLink]x'],
  ['|link', 'Shift+ArrowRight x', 'went: [inlineDocumentLink], came: x'],
  ['link|', 'Backspace x', 'went: [inlineDocumentLink], came: x'],
  ['|event', 'ArrowRight x', 'came: [inlineEvent]x'],
  ['|issue', 'ArrowRight g x', 'came: [github-link]gx'],
  [
    '|twoLinks',
    'ArrowRight x',
    'went: [inlineDocumentLink][inlineDocumentLink], came: [inlineDocumentLink]x[inlineDocumentLink]',
  ],
  ['twoLinks|', 'ArrowLeft Backspace x', 'went: [inlineDocumentLink][inlineDocumentLink], came: x[inlineDocumentLink]'],
  ['|linkInside', 'Control+ArrowRight Control+ArrowRight x', 'came: [inlineDocumentLink]x'],
  ['linkInside|', 'Control+Backspace Control+Backspace x', 'went: [inlineDocumentLink] now, came: x'],
  ['line| link', 'Delete x', 'went: home [inlineDocumentLink], came: homex[inlineDocumentLink]'],
  ['link|', 'Enter x', 'came: x'],

  // Nothing is below the last line, or below the last one of a cell.
  ['any |empty', 'Delete x', 'came: x'],
  ['any |empty', 'Delete Delete x', 'came: x'],
  ['emptyCell| any', 'Delete x', 'came: x'],

  // What is selected by one key is not replaced by the next.
  ['line |anyPicture', 'x', 'came: x'],
  ['anyPicture |line', 'ArrowLeft x', 'came: x'],
  ['line| anyPicture', 'ArrowDown x', 'came: x'],
  ['line |anyPicture', 'Enter x', 'came: x'],
  ['anyPicture |empty', 'Backspace x', 'came: x'],
  ['|empty anyPicture', 'Delete x', 'came: x'],
  ['anyPicture |line', 'Backspace x', 'came: x'],
  ['line| anyPicture', 'Delete x', 'came: x'],
  ['|quotedPicture', 'Backspace x', 'came: x'],
  // The source of a formula opens, and takes the letter.
  ['formula |line', 'Backspace x', ''],
  ['line| formula', 'Delete x', ''],
  ['picture |line', 'Backspace Backspace x', 'went: [imageComponent], came: xwalk'],

  // Lines are joined, and nothing else.
  ['text| line', 'Delete x', 'went: last walk, came: lastxwalk'],
  ['text |line', 'Backspace x', 'went: last walk, came: lastxwalk'],
  ['anyText| line', 'ArrowRight x', 'came: xwalk'],
  ['anyText |line', 'ArrowLeft x', 'came: lastx'],
  ['anyText |line', 'Delete x', 'went: walk, came: xalk'],
  ['line| tasks', 'Delete x', 'went: home first, came: homexfirst'],
  ['line| heading', 'Delete x', 'went: home first, came: homexfirst, moved: last into paragraph'],
  ['tasks |line', 'Backspace x', 'went: last walk, came: lastxwalk, moved: home into listItem'],
  ['tasks| line', 'Enter Backspace x', 'came: lastx'],
  ['tasks| line', 'Enter Enter x', 'came: x'],
  ['|nested', 'End Delete x', 'went: call back, came: callxback'],
  ['|nested', 'ArrowDown Home Backspace x', 'went: call back, came: callxback'],
]

let application: Application
let page: Page

beforeAll(async () => {
  application = await startApplication({ files: { 'Walk.md': 'walk' } })
  page = application.page
  await openFirstVault(page)
  await page.locator('#sidebar ::-p-text(Walk)').click()
  await page.waitForSelector('.ProseMirror ::-p-text(walk)')
})
afterAll(() => application.remove())

interface Word {
  text: string
  /** The kind of block around it. */
  place: string
}

/** Writes the blocks into the page, and puts the caret to its place. */
async function write(place: string): Promise<void> {
  const written = place.split(' ').map(name => ({
    html: blocks[name.replaceAll('|', '')]!,
    caret: name.startsWith('|') ? 'start' : name.endsWith('|') ? 'end' : null,
  }))
  await page.$eval(
    '.ProseMirror',
    (element, written) => {
      const { editor } = element as unknown as { editor: Editor }
      editor.commands.setContent(written.map(({ html }) => html).join(''))
      editor.state.doc.forEach((block, position, index) => {
        const caret = written[index]?.caret
        if (!caret) return
        if (block.isAtom) return void editor.commands.setNodeSelection(position)
        const edges: number[] = []
        editor.state.doc.nodesBetween(position, position + block.nodeSize, (line, start) => {
          if (line.isTextblock) edges.push(start + 1, start + 1 + line.content.size)
        })
        editor.commands.setTextSelection(edges.at(caret === 'start' ? 0 : -1)!)
      })
      editor.view.focus()
    },
    written,
  )
}

/** The words of the page in their order. A picture, a link and the like count as words too. */
const read = (): Promise<Word[]> =>
  page.$eval('.ProseMirror', element => {
    const { editor } = element as unknown as { editor: Editor }
    const { domObserver } = editor.view as unknown as { domObserver: { flush(): void } }
    domObserver.flush()
    const words: Word[] = []
    editor.state.doc.descendants((node, position) => {
      const { parent } = editor.state.doc.resolve(position)
      const place = parent.type.name === 'doc' ? node.type.name : parent.type.name
      const text = node.isTextblock
        ? node.textBetween(0, node.content.size, null, ({ type }) => `[${type.name}]`)
        : node.isAtom && `[${node.type.name}]`
      if (text) for (const [word] of text.matchAll(/\S+/g)) words.push({ text: word, place })
      return !node.isTextblock
    })
    return words
  })

/** Words beside the "x" are still there. */
const plain = (text: string) => text.replace(/^g?x(?=.)|(?<=.)g?x$/g, '')

function compare(before: Word[], after: Word[]): string {
  const went = before.filter(({ text }) => !after.some(word => plain(word.text) === text))
  const came = after.filter(({ text }) => !before.some(word => word.text === text))
  const moved = after.filter(({ text, place }) =>
    before.some(word => word.text === plain(text) && word.place !== place),
  )
  const parts = {
    went: went.map(({ text }) => text),
    came: came.map(({ text }) => text),
    moved: moved.map(({ text, place }) => `${plain(text)} into ${place}`),
  }
  return Object.entries(parts)
    .filter(([, words]) => words.length)
    .map(([name, words]) => `${name}: ${words.join(' ')}`)
    .join(', ')
}

async function press(place: string, keys: string): Promise<string> {
  await write(place)
  const before = await read()
  for (const key of keys.split(' ')) await pressTogether(page, ...(key.split('+') as KeyInput[]))
  return compare(before, await read())
}

/** The table, with a line for each kind of block. */
function expected(): Record<string, string> {
  const kinds: Record<string, string[]> = {
    anyText: Object.keys(texts),
    anyPicture: Object.keys(pictures),
    any: Object.keys({ ...texts, ...pictures }),
  }
  return Object.fromEntries(
    table.flatMap(([place, keys, change]) => {
      const name = /any\w*/.exec(place)?.[0] ?? ''
      return (kinds[name] ?? ['']).map(kind => [`${place.replace(name, kind)}: ${keys}`, change])
    }),
  )
}

test('each key changes what it should, and nothing else', { timeout: 120_000 }, async () => {
  const changes = expected()
  const found: Record<string, string> = {}
  for (const row of Object.keys(changes)) found[row] = await press(...(row.split(': ') as [string, string]))
  expect(found).toEqual(changes)
})
