import { readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Editor } from '@tiptap/core'
import type { KeyInput, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { boxOf } from './harness/boxOf'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { pressTogether } from './harness/pressTogether'
import { type Application, startApplication } from './harness/startApplication'

let application: Application
let page: Page

/** Blocks with which a page can begin, and what stands there after a line was written below the title. */
const beginnings = [
  { name: 'Code', text: '```js\na\n```\n' },
  { name: 'Table', text: '| a |\n|---|\n| b |\n' },
  { name: 'Formula', text: '$$\nx\n$$\n' },
  { name: 'Diagram', text: '```mermaid\ngraph TD\n```\n' },
  { name: 'Rule', text: '***\n' },
  { name: 'Picture', text: '![a](https://a.invalid/a.png)\n' },
  { name: 'Text', text: 'a\n', written: 'new a\n' },
  { name: 'List', text: '- a\n', written: '- new a\n' },
]

const guestsWith = (name: string) =>
  `| Name | Notes |\n|---|---|\n| Ann | ${'no wine, but a lot of lemonade '.repeat(4)} |\n| Bob | late |\n| ${name} | |\n`

const costs = '| What | Price | Notes |\n|---|---|---|\n| Journey | 120 | |\n\nrent'

beforeAll(async () => {
  application = await startApplication({
    files: {
      'Call.md': '#meeting-notes\n\n## Notes:\n\n\n## Action items:\n- ask',
      'Review.md': '#meeting-notes\n\n## Notes:\nall agreed',
      'Soup.md': '#recipe #winter\nleeks',
      'Trip.md': 'Before [[Soup]] and [the review](Review.md).\nlast words',
      'Novel.md': 'and then\n\n'.repeat(80),
      'Photos.md': 'energy\nrain',
      'Board.md': 'energy\nrain',
      'Long.md': Array.from({ length: 90 }, (_, at) => `word${at}`).join('\n\n'),
      'Rows.md': `| a |\n|---|\n${'| b |\n'.repeat(90)}`,
      'Line.md': `\`\`\`\n${'word '.repeat(90)}\n\`\`\`\n`,
      'Quote.md': '> energy\n> rain',
      'Guests.md': `${guestsWith('Cid')}\nhorses\n\n${guestsWith('Dan')}`,
      ...Object.fromEntries(['Costs', 'Prices', 'Fares', 'Bills', 'Tolls'].map(title => [`${title}.md`, costs])),
      'Replaced.md': 'energy\nrain',
      ...Object.fromEntries(beginnings.map(({ name, text }) => [`${name}.md`, text])),
    },
  })
  page = application.page
  await writeFile(
    join(application.profile, 'sun.png'),
    await page.screenshot({ clip: { x: 0, y: 0, width: 90, height: 40 } }),
  )
  await openFirstVault(page)
  await exposeServices(page)
})
afterAll(() => application.remove())

const press = (...keys: KeyInput[]) => pressTogether(page, ...keys)
const type = (text: string) => page.keyboard.type(text)
const fileOf = (title: string) => readFile(join(application.folder, `${title}.md`), 'utf8')
const expectFile = (title: string, text: string | RegExp) =>
  eventually(async () => expect(await fileOf(title)).toMatch(text))
const expectShown = (title: string) => page.waitForSelector(`.tab-info .title ::-p-text(${title})`)

/** By the search, as most people do. */
async function find(title: string): Promise<void> {
  await press('Control', 'k')
  await page.waitForSelector('[role=search] input:focus')
  await type(`${title}\n`)
  await expectShown(title)
  await page.waitForSelector('.ProseMirror:focus')
}

test('Enter in the title leads to a line above, whatever the page begins with', async () => {
  for (const { name } of beginnings) {
    await find(name)
    await page.focus('.title-wrapper textarea')
    await press('Enter')
    await page.waitForSelector('.ProseMirror:focus')
    await press('ArrowUp')
    await page.waitForSelector('.title-wrapper textarea:focus')
    await press('Enter')
    await page.waitForSelector('.ProseMirror:focus')
    await type('new ')
  }
  // Each page is written when the next one opens.
  const expected = beginnings.map(({ text, written }) => written ?? `new \n${text}`)
  await eventually(async () => expect(await Promise.all(beginnings.map(({ name }) => fileOf(name)))).toEqual(expected))
})

test('the first letters leave the label of a page as it is', async () => {
  for (const title of ['Call', 'Review', 'Soup']) {
    await find(title)
    await type('new ')
  }
  await expectFile('Call', /^#meeting-notes\n\n## Notes:\nnew \n/)
  await expectFile('Review', /^#meeting-notes\n\n## Notes:\nall agreednew /)
  await expectFile('Soup', '#recipe #winter\nnew leeks')
})

test.each(['.inline-document-link', 'a'])(
  'after a look at a linked page (%s) one goes on where one wrote',
  async link => {
    await find('Trip')
    await press('Control', 'End')
    await page.click(`.ProseMirror ${link}`)
    await page.waitForFunction(() => !document.title.startsWith('Trip'))
    await press('Control', '[')
    await expectShown('Trip')
    await page.waitForSelector('.ProseMirror:focus')
    await type(', more')
    await expectFile('Trip', /last words(, more)+\s*$/)
  },
)

test('near the lower edge the text stays under the pointer, and whoever writes there gets room', async () => {
  await find('Long')
  const line = await page.evaluateHandle(() => {
    const lines = [...document.querySelectorAll('.ProseMirror p')]
    return lines.findLast(each => each.textContent && each.getBoundingClientRect().bottom < innerHeight - 20)!
  })
  const { x, y, height } = (await line.boundingBox())!
  await page.mouse.click(x + 9, y + height / 2, { count: 2 })
  const top = () => line.evaluate(element => element.getBoundingClientRect().y)
  const word = await line.evaluate(({ textContent }) => textContent)
  expect([await page.evaluate(() => getSelection()!.toString()), await top()]).toEqual([word, y])
  await type('new')
  expect(await top()).toBeLessThan(y)
})

test.each(['Cid', 'horses', 'Dan'])(
  'after writing in a table, a double-click selects the word under the pointer: %s',
  async word => {
    await find('Guests')
    await page.click('.ProseMirror ::-p-text(Bob)')
    await press('End')
    await type(' Smith')
    const { x, y } = await boxOf(page, `.ProseMirror ::-p-text(${word})`)
    await page.mouse.click(x + 9, y + 9, { count: 2 })
    expect(await page.evaluate(() => String(getSelection()))).toBe(word)
  },
)

test('columns of a table stand still until a text needs another line, and then have room for it', async () => {
  await find('Costs')
  const cell = '.ProseMirror td:last-child'
  await page.click(cell)
  const empty = await boxOf(page, cell)
  await type('train')
  expect(await boxOf(page, cell)).toEqual(empty)
  await type(', and a taxi to the harbour, since it rained all day')
  const { width, height } = await boxOf(page, cell)
  expect([width > empty.width, height]).toEqual([true, empty.height])
})

test.each([
  {
    title: 'Prices',
    how: 'pasted with new rows',
    async write(text: string) {
      await page.evaluate(content => {
        const clipboardData = new DataTransfer()
        clipboardData.setData('text/html', `<table><tr><td>Hotel</td></tr><tr><td>${content}</td></tr></table>`)
        const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
        document.activeElement!.dispatchEvent(event)
      }, text)
    },
  },
  {
    title: 'Fares',
    how: 'written by another program',
    async write(text: string) {
      await page.click('.ProseMirror ::-p-text(rent)')
      await type('new ')
      await expectFile('Fares', 'new ')
      await writeFile(join(application.folder, 'Fares.md'), (await fileOf('Fares')).replace('120', text))
    },
  },
])('a text has room in a table that somebody wrote in, also when it is $how', async ({ title, write }) => {
  await find(title)
  await page.click('.ProseMirror ::-p-text(120)')
  await type('0')
  const line = await boxOf(page, '.ProseMirror td p')
  await write('a taxi to the harbour, since it rained')
  expect((await boxOf(page, '.ProseMirror td ::-p-text(a taxi)')).height).toBe(line.height)
})

test('a text has room in a table that somebody wrote in, also once the window is narrower', async () => {
  await find('Tolls')
  const line = '.ProseMirror td p'
  await page.click(line)
  await press('End')
  await type(' to the sea')
  const { height } = await boxOf(page, line)
  await page.setViewport({ width: 700, height: 800 })
  const narrow = await boxOf(page, line)
  await page.setViewport(null)
  expect(narrow.height).toBe(height)
})

test('in a table that was just filled, the border of a column follows the pointer, and those before it stay', async () => {
  await find('Bills')
  await page.click('.ProseMirror td:last-child')
  for (const text of ['by train', 'Hotel', '340', 'three nights']) {
    await type(text)
    await press('Tab')
  }
  const edges = () =>
    page.$$eval('.ProseMirror th', cells => cells.map(cell => Math.round(cell.getBoundingClientRect().right)))
  const { x: left, y: top, width } = await boxOf(page, '.ProseMirror th:nth-child(2)')
  const [x, y] = [left + width - 2, top + 10]
  const [first, second, last] = await edges()
  await page.mouse.move(x - 5, y)
  await page.mouse.move(x, y)
  await page.waitForSelector('.column-resize-handle')
  await page.mouse.down()
  await page.mouse.move(x - 40, y, { steps: 5 })
  const dragged = await edges()
  await page.mouse.up()
  expect(dragged).toEqual([first, second! - 40, last])
})

test.each(['My Day', 'Guests'])('a click on "%s" while it is shown leaves its text as it was', async name => {
  const entry = `#sidebar ::-p-text(${name})`
  await page.click(entry)
  await page.waitForFunction(start => document.title.startsWith(start), {}, name)
  await page.waitForSelector('.ProseMirror:focus')
  await type(' call')
  await press('Control', 'Shift', 'ArrowLeft')
  await page.click(entry)
  expect(await page.$eval('.ProseMirror:focus', () => String(getSelection()))).toBe('call')
  await page.focus('#sidebar [role=tree]')
  await page.click(entry)
  await page.waitForSelector('.ProseMirror:focus')
})

test('after a click on the entry of a page, Delete erases nothing in its text, and F2 renames it', async () => {
  const entry = '#sidebar ::-p-text(Board)'
  const read = () => page.$eval('.ProseMirror:focus', ({ textContent }) => textContent)
  await page.click(entry)
  await page.waitForFunction(() => document.title.startsWith('Board'))
  await page.waitForSelector('.ProseMirror:focus')
  await press('Control', 'a')
  await page.click(entry)
  await press('Delete')
  await press('Delete')
  expect(await read()).toBe('energyrain')

  await page.click(entry)
  await press('F2')
  await page.waitForSelector('#sidebar input:focus')
  await press('Escape')
})

test.each([
  { title: 'Long', right: 0, below: 2000 },
  { title: 'Rows', right: 0, below: 2000 },
  { title: 'Line', right: 2000, below: 0 },
])('$title is selected to its end while the pointer is held beyond it', async ({ title, right, below }) => {
  await find(title)
  const { x, y } = await boxOf(page, '.ProseMirror :is(p, td, code)')
  await page.mouse.move(x + 5, y + 5)
  await page.mouse.down()
  await page.mouse.move(x + 5 + right, y + 5 + below)
  await page.waitForFunction(() => {
    const { editor } = document.querySelector('.ProseMirror') as unknown as { editor: Editor }
    return editor.state.selection.to > editor.state.doc.content.size - 20
  })
  await page.mouse.up()
})

test('a line is selected to its first letter by a pointer that leaves the text beside it', async () => {
  await find('Novel')
  const { x, y } = await boxOf(page, '.ProseMirror p')
  await page.mouse.move(x + 200, y + 9)
  await page.mouse.down()
  await page.mouse.move(x + 12, y + 9)
  await page.mouse.move(x - 30, y + 9)
  await page.mouse.up()
  expect(await page.evaluate(() => String(getSelection()))).toBe('and then')
})

test('a caret stays with its words when another program writes above them meanwhile', async () => {
  await find('Trip')
  await press('Control', 'End')
  await type(' here')
  await expectFile('Trip', / here\s*$/)
  await find('Soup')
  const path = join(application.folder, 'Trip.md')
  await writeFile(path, `A new line.\n\n${await readFile(path, 'utf8')}`)
  await page.waitForFunction(() =>
    window.services.entities.page.list().some(({ content }) => content?.includes('A new line.')),
  )
  await find('Trip')
  await type(' too')
  await expectFile('Trip', / here too\s*$/)
})

test('a caret that was just moved stays there when a change from elsewhere comes before the editor has heard of it', async () => {
  await find('Soup')
  await press('Control', 'Home')
  await page.evaluate(() =>
    document.addEventListener('selectionchange', event => event.stopImmediatePropagation(), true),
  )
  await press('Control', 'End')
  const path = join(application.folder, 'Soup.md')
  await writeFile(path, `${await readFile(path, 'utf8')}\nsalt\n`)
  await page.waitForSelector('.ProseMirror ::-p-text(salt)')
  await type(' cooked')
  await expectFile('Soup', /leeks cooked\n/)
  await page.reload()
  await exposeServices(page)
})

test('whoever opens a page again goes on where they wrote, also after a restart', async () => {
  await find('Trip')
  await press('Control', 'End')
  await type(' and')
  await find('Soup')
  await find('Trip')
  await type(' on')
  await find('Soup')
  // The pause after which it is stored. On a busy machine the browser ends a window that has yet to store something.
  await wait(1000)
  await page.evaluate(() => void (Storage.prototype.setItem = () => {}))
  await application.restart()
  page = application.page
  await page.waitForSelector('.ProseMirror:focus')
  await find('Trip')
  await type(' and on')
  await expectFile('Trip', /last words(, more)+ here too and on and on\s*$/)
})

test('after a look into the search the next letter stands where one wrote, however busy the window is', async () => {
  await find('Soup')
  await press('Control', 'End')
  for (const milliseconds of [0, 300]) {
    await press('Control', 'k')
    await page.waitForSelector('[role=search] input:focus')
    await page.evaluate(milliseconds => {
      const work = () => {
        const end = performance.now() + milliseconds
        while (performance.now() < end);
      }
      document.addEventListener('focusin', () => queueMicrotask(work), { once: true })
    }, milliseconds)
    await press('Escape')
    await type('!')
  }
  await expectFile('Soup', /\w!!\s*$/)
})

test('a long page that was only read comes back where it was scrolled to, and has the caret', async () => {
  await find('Novel')
  const { x, y } = await boxOf(page, '.ProseMirror')
  await page.mouse.move(x + 20, y + 20)
  await page.mouse.wheel({ deltaY: 900 })
  const scrolled = () => page.$eval('#editor-wrapper', ({ scrollTop }) => scrollTop)
  await eventually(async () => expect(await scrolled()).toBe(900))
  await find('Soup')
  await press('Control', '[')
  await expectShown('Novel')
  await page.waitForSelector('.ProseMirror:focus')
  expect(await scrolled()).toBe(900)
})

test('the second press of a double-click on a page in a list selects nothing in its text', async () => {
  await page.click('nav ::-p-text(All Pages)')
  await page.locator('.page-list [title="Novel"]').click()
  await expectShown('Novel')
  await page.waitForSelector('.ProseMirror:focus')
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  expect(await page.evaluate(() => String(getSelection()))).toBe('')

  // Where the first press has only brought the window to the front, the second one comes alone.
  const word = await boxOf(page, '.ProseMirror p')
  await page.mouse.move(word.x + 5, word.y + 9)
  await page.evaluate(() => window.dispatchEvent(new Event('blur')))
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  expect(await page.evaluate(() => String(getSelection()))).toBe('and')
})

test.each<[string, KeyInput[], RegExp]>([
  ['Board', ['End'], /^energy\s+!\[moon\.png\]\(.+\)\nsaved\nrain/],
  ['Quote', ['End'], /^> energy\n> !\[moon\.png\]\(.+\)\n> saved\n> rain/],
  ['Replaced', ['Shift', 'End'], /^!\[moon\.png\]\(.+\)\nsaved\nrain/],
])('in %s one writes in a line of its own below a pasted picture', async (title, keys, text) => {
  await find(title)
  await press(...keys)
  await page.$eval('.ProseMirror', async text => {
    const data = new DataTransfer()
    const canvas = new OffscreenCanvas(90, 40)
    canvas.getContext('2d')!.fillRect(0, 0, 50, 40)
    data.items.add(new File([await canvas.convertToBlob()], 'moon.png', { type: 'image/png' }))
    text.dispatchEvent(new ClipboardEvent('paste', { bubbles: true, cancelable: true, clipboardData: data }))
  })
  await page.waitForSelector('.ProseMirror img')
  await type('saved')
  await expectFile(title, text)
})

test('after a photo was dropped above a line, one goes on where one wrote', async () => {
  await find('Photos')
  await press('End')
  const { x, y } = await boxOf(page, '.ProseMirror p:nth-of-type(2)')
  const data = { items: [], files: [join(application.profile, 'sun.png')], dragOperationsMask: 1 }
  const session = await page.createCDPSession()
  for (const kind of ['dragEnter', 'dragOver', 'drop'] as const)
    await session.send('Input.dispatchDragEvent', { type: kind, x: x + 20, y: y + 3, data })
  await page.waitForSelector('.ProseMirror img')
  await type(' saved')
  await expectFile('Photos', /^energy saved\s+!\[sun\.png\]\(sun\.png\)\s+rain/)
})

test('a key that makes a page closes the full search and takes the keys along', async () => {
  await press('Control', 'Shift', 'F')
  await page.waitForSelector('[role=search] input:focus')
  await type('gen')
  await press('Control', 'n')
  await type('Genetics\ncells')
  await expectFile('Genetics', 'cells')
})

test('a title is there at the next start if the application is killed while the caret is in it', async () => {
  await find('Photos')
  await page.focus('[aria-label=Title]')
  await press('End')
  await type(' of Rome')
  // The pause after which it is kept.
  await wait(1000)
  expect(await readdir(application.folder)).toContain('Photos.md')
  await application.kill()
  await application.start()
  page = application.page
  await eventually(async () => expect(await readdir(application.folder)).toContain('Photos of Rome.md'))
})
