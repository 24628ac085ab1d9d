import { copyFile, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Editor } from '@tiptap/core'
import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { openPage } from './harness/openPage'
import { pressTogether } from './harness/pressTogether'
import { type Application, startApplication } from './harness/startApplication'

const pixel =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
const mix = [
  '==see== [[Mix]], $a<b$ and [MOON-1 Moon](https://linear.app/t/issue/MOON-1 "preview:velnor/linear/x")',
  '![pic](pixel.png)',
  '- [x] **done**',
  '    - below',
  '',
  '```js',
  'a {',
  '  b',
  '```',
  '| m | n |',
  '|---|---|',
  '| o | p |',
  '',
  'end',
].join('\n')

let application: Application
let page: Page
let chosenFolder: string | undefined
beforeAll(async () => {
  const files = { 'Pasted.md': 'one', 'Mix.md': mix, 'pixel.png': Buffer.from(pixel.split(',')[1]!, 'base64') as never }
  const answers = { openDirectory: () => Promise.resolve(chosenFolder ?? application.folder) }
  application = await startApplication({ files, answers })
  page = application.page
  await openFirstVault(page)
  await exposeServices(page)
})
afterAll(() => application.remove())

async function open(title: string): Promise<void> {
  await openPage(page, title)
  await page.waitForSelector('.ProseMirror-focused')
}

/** The page after a paste into an empty one, without what is made anew each time. */
async function paste(data: Record<string, string>): Promise<string> {
  await page.keyboard.press('Control')
  const html = await page.$eval(
    '.ProseMirror',
    (element, data) => {
      const { editor } = element as unknown as { editor: Editor }
      editor.commands.clearContent()
      const clipboardData = new DataTransfer()
      for (const [type, text] of Object.entries(data)) clipboardData.setData(type, text)
      element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
      return editor.getHTML()
    },
    data,
  )
  return readable(html)
}

/** The whole page as others get it when its pictures are ready. */
function copyAll(): Promise<{ html: string; text: string }> {
  return eventually(async () => {
    const copied = await page.$eval('.ProseMirror', element => {
      const { editor } = element as unknown as { editor: Editor }
      editor.commands.selectAll()
      const clipboardData = new DataTransfer()
      element.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true }))
      return { html: clipboardData.getData('text/html'), text: clipboardData.getData('text/plain') }
    })
    expect(copied.html).toContain('src="data:image/')
    return copied
  })
}

function readable(html: string): string {
  return html
    .replace(/ (?:data-)?id="[^"]*"/g, '')
    .replace(/<div data-type="taskItemContent" completed="(true|false)">(.*?)<\/div>/g, (_, isDone, words) => {
      return `[${isDone === 'true' ? 'x' : ' '}] ${words}`
    })
    .replace(/<a [^>]*href="([^"]*)">/g, '<a $1>')
    .replaceAll(pixel, 'pixel')
    .replace(/(?:<p><\/p>)+$/, '')
}

const onlineItem = (kind: string, level: number, start: number, text: string) =>
  `<div class="ListContainerWrapper SCXW1 BCX8"><${kind} class="ListStyle1" role="list" start="${start}"><li data-leveltext="%1." ` +
  `data-listid="1" data-aria-posinset="${start}" data-aria-level="${level}" role="listitem" class="OutlineElement">` +
  `<p class="Paragraph"><span class="TextRun"><span class="NormalTextRun">${text}</span></span><span class="EOP">&nbsp;</span></p></li></${kind}></div>`
const drawnItem = (level: number, sign: string, text: string) =>
  `<p class=MsoListParagraph style='margin-left:.5in;mso-list:l0 level${level} lfo1'><![if !supportLists]><span style='mso-list:Ignore'>` +
  `${sign}<span>&nbsp;&nbsp; </span></span><![endif]>${text}<o:p></o:p></p>`

test.each([
  {
    name: 'a browser: steps with code, which has a bar with its title, and a picture',
    html:
      '<meta charset="utf-8"><ol><li><p>Install</p><div class="highlight"><pre><div class="bar"><span>shell</span><button>Copy</button></div>' +
      '<code class="hljs language-bash">npm i<br>&nbsp; npm test</code></pre></div></li><li>Look <img src="https://a.example/b.png"></li><li>Run</li></ol>',
    gives:
      '<ol><li><p>Install</p></li></ol><pre><code class="language-bash">npm i\n  npm test</code></pre>' +
      '<ol start="2"><li><p>Look</p></li></ol><img src="https://a.example/b.png"><ol start="3"><li><p>Run</p></li></ol>',
  },
  {
    name: 'a browser: blanks beside marked words, a list in a step below code, and a formula that is drawn',
    html:
      '<p>Run<span style="color: red">&nbsp;</span><code>a</code></p><ol><li>one<pre><code>b</code></pre></li><li>two<ul><li>c</li></ul></li></ol>' +
      '<p><span class="katex"><span class="katex-mathml"><math><semantics><mrow>' +
      '<mfrac><mi>a</mi><msup><mi>b</mi><mn>2</mn></msup></mfrac><mo>+</mo><msqrt><mi>x</mi></msqrt></mrow></semantics></math></span>' +
      '<span class="katex-html" aria-hidden="true">a b2+x</span></span></p>',
    gives:
      '<p>Run <code>a</code></p><ol><li><p>one</p></li></ol><pre><code>b</code></pre>' +
      '<ol start="2"><li><p>two</p><ul><li><p>c</p></li></ul></li></ol>' +
      '<p><inline-katex-component expression="\\frac{a}{b^{2}} + \\sqrt{x}"></inline-katex-component></p>',
  },
  {
    name: 'a browser: code whose lines are elements',
    html: '<pre><code><div class="line">if a:</div><div class="line">    b</div><div class="line"><br></div><div class="line">c</div></code></pre>',
    gives: '<pre><code>if a:\n    b\n\nc</code></pre>',
  },
  {
    name: 'a word processor: a heading, numbers that go on below a text, and levels',
    html:
      `<html xmlns:o="urn:schemas-microsoft-com:office:office"><body><!--StartFragment--><h1>Plan<o:p></o:p></h1>${drawnItem(1, '1.', 'a')}` +
      `${drawnItem(2, '·', 'b')}<p class=MsoNormal>Between<o:p></o:p></p>${drawnItem(1, '2.', 'c')}<!--EndFragment--></body></html>`,
    gives:
      '<h1>Plan</h1><ol><li><p>a</p><ul><li><p>b</p></li></ul></li></ol><p>Between</p><ol start="2"><li><p>c</p></li></ol>',
  },
  {
    name: 'an online word processor: a check list, bold by style, and lists within lists',
    html:
      '<meta charset="utf-8"><b style="font-weight:normal;" id="docs-internal-guid-1"><ul style="margin-top:0;">' +
      `<li dir="ltr" role="checkbox" aria-checked="true" aria-level="1"><img src="${pixel}" width="17px" height="17px" alt="checked" ` +
      'aria-roledescription="checkbox" /><p dir="ltr" role="presentation"><span style="font-weight:700;">done</span></p></li>' +
      `<li dir="ltr" role="checkbox" aria-checked="false" aria-level="1"><img src="${pixel}" alt="unchecked" aria-roledescription="checkbox" />` +
      '<p dir="ltr" role="presentation"><span style="font-weight:400;">open</span></p></li></ul><br /><ul><li dir="ltr" aria-level="1"><p><span>a</span></p></li>' +
      '<ul><li dir="ltr" aria-level="2"><p><span>b</span></p></li></ul></ul></b>',
    gives:
      '<ul><li>[x] <strong>done</strong></li><li>[ ] open</li></ul><p></p><ul><li><p>a</p><ul><li><p>b</p></li></ul></li></ul>',
  },
  {
    name: 'another online word processor: each line is a list of its own',
    html: onlineItem('ol', 1, 1, 'a') + onlineItem('ul', 2, 1, 'b') + onlineItem('ol', 1, 2, 'c'),
    gives: '<ol><li><p>a</p><ul><li><p>b</p></li></ul></li><li><p>c</p></li></ol>',
  },
  {
    name: 'a mail program: lines, an empty one and a quote',
    html: '<div dir="ltr">Hello<div><br></div><div>see <a href="https://a.example/">this</a></div><blockquote type="cite"><div>old</div></blockquote></div>',
    gives: '<p>Hello</p><p></p><p>see <a https://a.example/>this</a></p><blockquote><p>old</p></blockquote>',
  },
  {
    name: 'a code editor',
    html: '<div style="font-family: monospace; white-space: pre;"><div><span># a</span></div><div>&nbsp;&nbsp;<span>- b</span></div></div>',
    text: '# a\n  - b\n',
    data: { 'vscode-editor-data': '{"version":1,"isFromEmptySelection":false,"mode":"python"}' },
    gives: '<pre><code class="language-python"># a\n  - b</code></pre>',
  },
  {
    name: 'a code editor: lines of markdown',
    html: '<div style="white-space: pre;"><div><span>- a</span></div><div><span>- b</span></div></div>',
    text: '- a\n- b',
    data: { 'vscode-editor-data': '{"version":1,"isFromEmptySelection":false,"mode":"markdown"}' },
    gives: '<ul><li><p>a</p></li><li><p>b</p></li></ul>',
  },
  {
    name: 'a markdown program: its text',
    text: '## a\n\n1. b\n   ```python3\n   c:\n     d\n   ```\n2. e $x_1$\n\n$$\ny\n$$\n- [x] f\n***\n**g**',
    gives:
      '<h2>a</h2><p></p><ol><li><p>b</p></li></ol><pre><code class="language-python">c:\n  d</code></pre><ol start="2"><li><p>e ' +
      '<inline-katex-component expression="x_1"></inline-katex-component></p></li></ol><block-katex-component expression="y"></block-katex-component>' +
      '<ul><li>[x] f</li></ul><hr><p><strong>g</strong></p>',
  },
  {
    name: 'another markdown program: its preview',
    html:
      '<ul class="to-do-list"><li><div class="checkbox checkbox-on"></div> <span>z</span></li></ul><ul class="contains-task-list"><li class="task-list-item"><input type="checkbox" class="task-list-item-checkbox" checked> a</li></ul>' +
      '<pre class="language-js"><code>b\n</code></pre><p>c <mark>d</mark></p>',
    gives:
      '<ul><li>[x] z</li></ul><ul><li>[x] a</li></ul><pre><code class="language-js">b</code></pre><p>c <mark class="text-highlight">d</mark></p>',
  },
  {
    name: 'a blog: a picture that is a link, one with its title below, and a formula on a line of its own',
    html:
      '<p>x <a href="https://a.example/(1)"><b><img src="https://a.example/1.jpg" alt="a"></b></a><br>' +
      '<span><img src="https://a.example/2.jpg" alt="b"></span><br>Title<br><math><mi>y</mi></math></p>',
    gives:
      '<p>x [![a](https://a.example/1.jpg)](https://a.example/%281%29)</p><img src="https://a.example/2.jpg" alt="b"><p>Title</p>' +
      '<p><inline-katex-component expression="y"></inline-katex-component></p>',
  },
  {
    name: 'a page whose lines, numbers and signs are letters where it has a form',
    html:
      '<ol><li>a<ol type="a"><li>b</li></ol></li><li>c<br>d</li></ol><ol><li value="3">e</li><li value="9">f</li></ol>' +
      '<p>- g **h** <code>__i__</code></p><ul><li><p><input type="checkbox"> j</p><p>k</p></li></ul><pre>$ <code>l</code></pre>',
    gives:
      '<ol><li><p>a</p></li></ol><p>a. b</p><ol start="2"><li><p>c</p></li></ol><p>d</p><p>3. e</p><p>9. f</p>' +
      '<p>- g **h** <code>__i__</code></p><ul><li>[ ] j</li></ul><p>k</p><pre><code>$ l</code></pre>',
  },
  {
    name: 'a word processor, which aligns the lines in its cells',
    html: '<table><tr><td align="left">a</td><td><p align="right">1</p></td></tr><tr><td>b</td><td><p align="right">2</p></td></tr></table>',
    gives:
      '<table><tbody><tr><td><p>a</p></td><td style="text-align: right;"><p>1</p></td></tr>' +
      '<tr><td><p>b</p></td><td style="text-align: right;"><p>2</p></td></tr></tbody></table>',
  },
  {
    name: 'a spreadsheet, which says neither that its first row names the columns nor on which side an empty cell is',
    html: '<table><tr><td>a</td><td>b</td></tr><tr><td>c</td><td></td></tr><tr><td>d</td><td align="right">1</td></tr></table>',
    gives:
      '<table><tbody><tr><th><p>a</p></th><th><p>b</p></th></tr><tr><td><p>c</p></td><td style="text-align: right;"><p></p></td></tr>' +
      '<tr><td><p>d</p></td><td style="text-align: right;"><p>1</p></td></tr></tbody></table>',
  },
  {
    name: 'a spreadsheet, with empty lines and pictures in its cells',
    html: '<table><tr><td>a<br><br>b</td><td>c</td></tr><tr><td><img src="https://a.example/1.jpg"><br>d</td><td>e</td></tr></table>',
    gives:
      '<table><tbody><tr><td><p>a</p><p></p><p>b</p></td><td><p>c</p></td></tr>' +
      '<tr><td><img src="https://a.example/1.jpg"><p>d</p></td><td><p>e</p></td></tr></tbody></table>',
  },
  {
    name: 'a spreadsheet with short rows and hidden cells: every value stays in its column',
    html: '<table><tr><td>a</td></tr><tr><td>b</td></tr><tr style="display: none"><td>x</td></tr><tr><td>c</td><td hidden>y</td><td>d</td></tr></table>',
    gives:
      '<table><tbody><tr><td><p>a</p></td><td><p></p></td></tr><tr><td><p>b</p></td><td><p></p></td></tr>' +
      '<tr><td><p>c</p></td><td><p>d</p></td></tr></tbody></table>',
  },
  {
    name: 'a site whose cells cover all columns and rows, however many there are',
    html: '<table><tr><td colspan="100%">a</td></tr><tr><td>b</td><td rowspan="100000">c</td></tr><tr><td>d</td></tr></table>',
    gives:
      '<table><tbody><tr><td colspan="2"><p>a</p></td></tr><tr><td><p>b</p></td><td rowspan="2"><p>c</p></td></tr>' +
      '<tr><td><p>d</p></td></tr></tbody></table>',
  },
  {
    name: 'a word processor whose items, and a site whose verses, keep their blanks',
    html:
      '<ol><li style="font-family: Arial; white-space: pre"><p>a<br>b</p></li><li style="white-space: pre"><p>c</p></li></ol>' +
      '<p style="font-family: Georgia, serif; white-space: pre">d\n  e</p>',
    gives: '<ol><li><p>a</p></li></ol><p>b</p><ol start="2"><li><p>c</p></li></ol><p>d</p><p>  e</p>',
  },
  {
    name: 'a newsletter: its layout, hidden words, emojis and underlined links',
    html:
      '<table role="presentation"><tr><td><h1>a</h1></td></tr><tr><td>b <img src="https://a.example/1.png" alt="🎉"> c<span style="visibility: hidden">x</span>' +
      '</td></tr></table><p>d <a href="https://a.example/" style="text-decoration: underline">e</a></p>',
    gives: '<h1>a</h1><p>b 🎉 c</p><p>d <a https://a.example/>e</a></p>',
  },
  {
    name: 'trackers, chats and slides, whose tasks and levels are only drawn',
    html:
      '<div><div><label><input type="checkbox" checked></label><div>a</div></div><div><input type="checkbox"> b</div></div><p>c</p>' +
      '<ol><li data-stringify-indent="0">d</li></ol><ul><li data-stringify-indent="1">e</li></ul><ol start="2"><li data-stringify-indent="0">f</li></ol>' +
      `<p style='margin-left:.25in'><span style='mso-special-format:bullet'>•</span>g</p><p style='margin-left:.75in'><span style='mso-special-format:bullet'>•</span>h</p>`,
    gives:
      '<ul><li>[x] a</li><li>[ ] b</li></ul><p>c</p><ol><li><p>d</p><ul><li><p>e</p></li></ul></li><li><p>f</p></li></ol>' +
      '<ul><li><p>g</p><ul><li><p>h</p></li></ul></li></ul>',
  },
  {
    name: 'an online encyclopedia, whose formulas are pictures, and a point that tells its sender who reads',
    html:
      '<p>An <span><span><math><mi>r</mi></math></span><img src="https://a.example/1" alt="{\\displaystyle r^{2}}"></span> is' +
      '<img src="https://a.example/2" width="1" style="height: 1px"> large</p>',
    gives: '<p>An <inline-katex-component expression="r^{2}"></inline-katex-component> is large</p>',
  },
  {
    name: 'a chat: its lines are only drawn, and can be markdown',
    html: '<div style="white-space: pre-wrap">a\n\n- b\n- c\nd\n> e\nf</div><span style="display: block"><i>g</i></span>h <code>_i_</code>',
    gives:
      '<p>a</p><p></p><ul><li><p>b</p></li><li><p>c</p></li></ul><p>d</p><blockquote><p>e</p></blockquote><p>f</p>' +
      '<p><em>g</em></p><p>h <code>_i_</code></p>',
  },
])('from $name', async ({ html, text, data, gives }) => {
  await open('Pasted')
  const given = { ...(html && { 'text/html': html }), ...(text && { 'text/plain': text }), ...data }
  expect(await paste(given)).toBe(gives)
})

test('pictures that are pasted as data, or by an address that ends with a window, become files', async () => {
  await open('Pasted')
  const copied = join(application.profile, 'sun 1.svg')
  await writeFile(copied, '<svg xmlns="http://www.w3.org/2000/svg"><g/></svg>')
  const address = await page.evaluate(() => {
    return URL.createObjectURL(new Blob(['<svg xmlns="http://www.w3.org/2000/svg"/>'], { type: 'image/svg+xml' }))
  })
  const html = await paste({
    'text/html': `<img src="${pixel}" alt="dot.png"><img src="${address}" alt="moon.svg"><img src="${pathToFileURL(copied)}" alt="sun.svg"><p>a <img src="${address}0"> b</p>`,
  })
  expect(html).not.toMatch(/blob:|file:/)
  expect(html).toContain('<p>a b</p>')
  await eventually(async () => {
    expect(await page.$eval('.ProseMirror', element => element.innerHTML.includes('data:image'))).toBe(false)
    expect(await readdir(application.folder)).toEqual(expect.arrayContaining(['dot.png', 'moon.svg', 'sun.svg']))
  })

  // Only a paste may read there, not a page that names such a file.
  await page.$eval(
    '.ProseMirror',
    (element, src) => {
      const { editor } = element as unknown as { editor: Editor }
      editor.commands.setContent(`<img src="${src}"><img src="${src}?pasted">`)
    },
    String(pathToFileURL(copied)),
  )
  await page.waitForFunction(() => document.querySelectorAll('.ProseMirror .missing').length === 2)
})

test('others get links, texts and pictures, and a page here what it was', async () => {
  await open('Mix')
  await page.waitForSelector('.image-box img')
  const copied = await copyAll()
  const { content, shown } = await page.$eval(
    '.ProseMirror',
    (element, html) => {
      const { editor } = element as unknown as { editor: Editor }
      // As any program that knows only the elements of HTML.
      const field = document.body.appendChild(document.createElement('div'))
      field.contentEditable = 'true'
      field.focus()
      document.execCommand('insertHTML', false, html)
      const shown = {
        words: field.innerText.replace(/\s+/g, ' ').trim(),
        links: Array.from(field.querySelectorAll('a'), link => link.href),
        pictures: Array.from(field.querySelectorAll('img'), image => image.src),
        marked: Array.from(field.querySelectorAll('mark span'), words => getComputedStyle(words).backgroundColor),
        lines: field.querySelectorAll('table[border="1"]').length,
      }
      field.remove()
      return { content: editor.getHTML(), shown }
    },
    copied.html,
  )
  expect(shown).toEqual({
    words: 'see Mix, a<b and MOON-1 Moon ☑ done below a { b m n o p end',
    links: ['https://linear.app/t/issue/MOON-1'],
    pictures: [pixel],
    marked: ['rgb(255, 232, 154)'],
    lines: 1,
  })
  expect(copied.text).toBe('see Mix, a<b and MOON-1 Moon\npic\n- [x] done\n    - below\na {\n  b\nm\tn\no\tp\nend')

  await open('Pasted')
  expect(await paste({ 'text/html': copied.html, 'text/plain': copied.text })).toBe(readable(content))
  // A picture that was typed by its address belongs to no vault.
  const typed = '<image-component src="http://127.0.0.1:1/a.png"></image-component>'
  expect(await paste({ 'text/html': `<img data-velnor='${typed}' data-vault="v">` })).toBe(typed)
})

test('the lines of a letter stand in a mail as in the page, and are the same lines when they come back', async () => {
  await open('Pasted')
  const done = '<div data-type="taskItemContent" completed="true">d</div>'
  const letter = `<h2>a</h2><p></p><p>b and b</p><p>c</p><ul><li>${done}</li></ul><table><tbody><tr><td><p>e</p></td></tr></tbody></table><p>f</p>`
  const { html, places } = await page.$eval(
    '.ProseMirror',
    (element, letter) => {
      const { editor } = element as unknown as { editor: Editor }
      editor.chain().setContent(letter).selectAll().run()
      const clipboardData = new DataTransfer()
      element.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true }))
      const mail = document.body.appendChild(document.createElement('iframe'))
      const { body } = mail.contentDocument!
      body.innerHTML = clipboardData.getData('text/html')
      const [first, ...others] = Array.from(body.querySelectorAll('p:not(td p), table'), line =>
        line.getBoundingClientRect(),
      )
      const places = others.map(({ top }) => Math.round((top - first!.top) / first!.height))
      const html = body.innerHTML
      mail.remove()
      return { html, places }
    },
    letter,
  )
  expect(places).toEqual([1, 2, 3, 5, 8])
  // Some mail programs break long lines and leave out what HTML doesn't know, others also what is only known here.
  const kept = html.replace('and b', 'and\n b').replace(/ completed="true"/, '')
  for (const mail of [kept, kept.replace(/ data-[\w-]+="[^"]*"/g, '')]) {
    expect(await paste({ 'text/html': mail })).toBe(readable(letter))
  }
})

test.each([
  ['<p>see <a href="https://a.example/">a <strong>b</strong></a></p>', 'see a b'],
  ['<h2 data-id="1">a</h2>', 'a'],
  ['<pre><code>a</code></pre>', 'a'],
  [
    `<ul><li><div data-type="taskItemContent" id="1" completed="true" start="date:${Date.UTC(2026, 0, 11, 10)}">a</div></li></ul>`,
    'a 11 Jan 2026',
  ],
])('%s, copied alone, does not tear the line of others, and is here what it was', async (content, words) => {
  await open('Pasted')
  const copied = await page.$eval(
    '.ProseMirror',
    (element, content) => {
      const { editor } = element as unknown as { editor: Editor }
      editor.chain().setContent(content).focus('start').run()
      const { $from } = editor.state.selection
      editor.commands.setTextSelection({ from: $from.pos, to: $from.end() })
      const clipboardData = new DataTransfer()
      element.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true }))
      return { html: clipboardData.getData('text/html'), page: editor.getHTML() }
    },
    content,
  )
  expect(copied.html).not.toMatch(/<(?:p|h2|pre|div|ul)\b/)
  // As Windows gives it.
  const html = `<html><body>\n<!--StartFragment-->${copied.html}<!--EndFragment-->\n</body></html>`
  expect(await paste({ 'text/html': html })).toBe(readable(copied.page))
  const inText = await paste({ 'text/html': `<div>on ${copied.html} at 5</div>` })
  expect(inText.replace(/<(?!\/?p>)[^<>]*>/g, '')).toBe(`<p>on ${words} at 5</p>`)
})

test('a link to a file leads there also from a page of another folder', async () => {
  await page.evaluate(async () => {
    const { entities } = window.services
    const projectId = await entities.folder.newFolder({ name: 'Trips' })
    await entities.page.create({ title: 'Far', content: '<p></p>', projectId })
    await entities.page.create({ title: 'Near', content: '<p><a href="plan%201.pdf#a">plan</a></p>' })
  })
  await open('Near')
  await page.$eval('.tab-group.active .ProseMirror', element => {
    const { editor } = element as unknown as { editor: Editor }
    editor.commands.selectAll()
  })
  const send = async (key: 'c' | 'v', command: string) => {
    await page.keyboard.down('Control')
    await page.keyboard.down(key, { commands: [command] })
    await page.keyboard.up(key)
    await page.keyboard.up('Control')
  }
  await send('c', 'copy')
  await open('Far')
  await send('v', 'paste')
  await eventually(async () => {
    expect(await readFile(join(application.folder, 'Trips/Far.md'), 'utf8')).toContain('[plan](../plan%201.pdf#a)')
  })

  // The page of a day has no file before its first word.
  await page.evaluate(() => window.services.tabs.openTab(window.services.tabs.createNewTabObject('my_day', 'my_day')))
  await page.locator('.tab-group.active .ProseMirror').click()
  await send('v', 'paste')
  await eventually(async () => {
    const [day = ''] = await readdir(join(application.folder, 'My Day'))
    expect(await readFile(join(application.folder, 'My Day', day), 'utf8')).toContain('[plan](../plan%201.pdf#a)')
  })
})

test('others get a large photo small, and another vault the whole file, also where others got only its name', async () => {
  await open('Pasted')
  await paste({ 'text/plain': 'a' })
  const size = await page.$eval('.ProseMirror', async element => {
    const canvas = new OffscreenCanvas(3000, 2000)
    canvas.getContext('2d')!.fillRect(0, 0, 9, 9)
    const picture = await canvas.convertToBlob({ type: 'image/jpeg' })
    const clipboardData = new DataTransfer()
    // Phones put films behind its end.
    const photo = new File([picture, new Uint8Array(1_000_000)], 'photo.jpg', { type: picture.type })
    clipboardData.items.add(photo)
    element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
    return photo.size
  })
  await page.waitForSelector('.image-box:not(.loading) img[src*="photo.jpg"]')
  await page.waitForFunction(() => document.querySelector<HTMLImageElement>('.image-box img')?.naturalWidth === 3000)
  const { html } = await copyAll()
  const widths = await page.evaluate(async html => {
    const copied = [...new DOMParser().parseFromString(html, 'text/html').images]
    const pictures = copied.map(({ src }) => Object.assign(new Image(), { src }))
    await Promise.all(pictures.map(picture => picture.decode()))
    return pictures.map(({ naturalWidth }) => naturalWidth)
  }, html)
  expect(widths).toEqual([640])

  // It is copied again as soon as those are loaded to which nobody has scrolled.
  await copyFile(join(application.folder, 'photo.jpg'), join(application.folder, 'far.jpg'))
  await writeFile(join(application.folder, 'Long.md'), `${'a\n\n'.repeat(200)}![](far.jpg)`)
  await open('Long')
  const far = await page.waitForSelector('.tab-group.active .image-box img')
  expect(await far!.evaluate(image => image.naturalWidth)).toBe(0)
  await page.evaluate(() => {
    document.addEventListener('copy', ({ clipboardData }) => {
      document.body.dataset.copied = clipboardData!.getData('text/html')
    })
  })
  await pressTogether(page, 'Control', 'a')
  await page.keyboard.down('Control')
  await page.keyboard.down('c', { commands: ['copy'] })
  await page.keyboard.up('c')
  await page.keyboard.up('Control')
  await page.waitForFunction(() => document.body.dataset.copied?.includes('src="data:image/jpeg'))

  const folder = await mkdtemp(join(tmpdir(), 'velnor-vault-'))
  onTestFinished(() => rm(folder, { recursive: true, force: true }))
  await writeFile(join(folder, 'Album.md'), 'b')
  chosenFolder = folder
  await page.locator('[aria-label^="Vault "]').click()
  await page.locator('[role="menuitem"] ::-p-text(New Vault)').click()
  await page.locator('[role="dialog"] ::-p-text(Open Existing Vault)').click()
  await open('Album')
  const named = html.replace(/<img( data-velnor="[^"]*") [^<>]*( data-vault="[^"]*")[^<>]*>/, '<p$1$2>photo.jpg</p>')
  expect(named).not.toContain('<img')
  await paste({ 'text/html': html + named })
  await eventually(async () => {
    const sizes = ['photo.jpg', 'photo 1.jpg'].map(async name => (await stat(join(folder, name))).size)
    expect(await Promise.all(sizes)).toEqual([size, size])
    expect(await readFile(join(folder, 'Album.md'), 'utf8')).toContain('photo%201.jpg')
  })
}, 60_000)
