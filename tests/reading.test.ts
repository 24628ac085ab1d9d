import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Editor } from '@tiptap/core'
import type { KeyInput, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { boxOf } from './harness/boxOf'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { pastePicture } from './harness/pastePicture'
import { pressTogether } from './harness/pressTogether'
import { type Application, startApplication } from './harness/startApplication'

let application: Application
let page: Page

const lines = (from: number, to: number) => Array.from({ length: to - from }, (_, at) => `line${from + at}`)
const rows = lines(100, 200).map(line => `| ${line} | a |`)
const table = ['', '| a | b |', '|---|---|', ...rows, '']
const text = [...lines(0, 100), ...table, '![](tall.svg)', '## Below', ...lines(200, 500)].join('\n')

beforeAll(async () => {
  const tall = '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="2500"><rect width="9" height="2500"/></svg>'
  const titles = [
    'Opened',
    'Clicked',
    'Left',
    'Archived',
    'Sought',
    'Chosen',
    'Followed',
    'Linked',
    'Pasted',
    'Pressed',
  ]
  const pages = Object.fromEntries(titles.map(title => [`${title}.md`, text]))
  const links = 'See [[Followed]] and [[Linked#Below]]'
  const tasks = lines(0, 200).map(line => `- [ ] ${line}`)
  application = await startApplication({
    files: { ...pages, 'Links.md': links, 'Tasks.md': tasks.join('\n'), 'tall.svg': tall },
  })
  page = application.page
  await openFirstVault(page)
  await exposeServices(page)
})
afterAll(() => application.remove())

const press = (...keys: KeyInput[]) => pressTogether(page, ...keys)
const scrolled = () => page.$eval('#editor-wrapper', ({ scrollTop }) => scrollTop)

async function find(title: string): Promise<void> {
  await press('Control', 'k')
  await page.waitForSelector('[role=search] input:focus')
  await page.keyboard.type(`${title}\n`)
  await page.waitForFunction(title => document.title.startsWith(title), {}, title)
  await page.waitForSelector('.ProseMirror:focus')
}

async function turnWheel(deltaY: number): Promise<void> {
  const [{ x, y }, before] = [await boxOf(page, '#editor-wrapper'), await scrolled()]
  await page.mouse.move(x + 300, y + 300)
  await page.mouse.wheel({ deltaY })
  await eventually(async () => expect(await scrolled()).toBe(before + deltaY))
}

/** The lines that can be read in full. */
const seenLines = () =>
  page.$eval('#editor-wrapper', scroller => {
    const { top, bottom } = scroller.getBoundingClientRect()
    const isSeen = (box: DOMRect) => box.top >= top && box.bottom <= bottom
    const all = [...scroller.querySelectorAll('.ProseMirror :is(p, h2, .task-text)')]
    return all.filter(line => isSeen(line.getBoundingClientRect())).map(line => line.textContent)
  })

test('whoever turns the pages by a key reads every line, also of tables and around tall pictures', async () => {
  await find('Opened')
  const read = new Set(await seenLines())
  for (let last = -1; last !== (await scrolled());) {
    last = await scrolled()
    await press('PageDown')
    for (const line of await seenLines()) read.add(line)
  }
  expect([...read].filter(line => line.startsWith('line'))).toEqual(lines(0, 500))
})

test.each<[string, () => Promise<unknown>]>([
  ['Opened', () => press('Control', 'Home')],
  ['Clicked', () => page.click('.ProseMirror ::-p-text(line9)')],
  ['Left', () => press('Escape')],
  [
    'Archived',
    () =>
      page.evaluate(async () => {
        const { page } = window.services.entities
        await page.update({ id: page.list().find(({ title }) => title === 'Archived')!.id, archived: true })
      }),
  ],
])('after the wheel, keys go on from what is seen: %s', async (title, prepare) => {
  await find(title)
  await prepare()
  await turnWheel(3000)
  const { height } = await boxOf(page, '#editor-wrapper')
  for (const key of ['PageDown', 'PageUp', 'ArrowDown', 'ArrowUp'] as const) {
    await turnWheel(900)
    const before = await scrolled()
    await press(key)
    expect(Math.abs((await scrolled()) - before), key).toBeLessThan(height)
  }
})

test('after the wheel, the key for the start of the page leads there also where the caret has never left it', async () => {
  await find('Opened')
  await press('Control', 'Home')
  await turnWheel(3000)
  await press('Control', 'Home')
  expect(await seenLines()).toContain('line0')
})

test('what is typed after the wheel goes to where the caret was left', async () => {
  await find('Clicked')
  await page.click('.ProseMirror ::-p-text(line9)')
  await press('End')
  await turnWheel(3000)
  await page.keyboard.type(' here')
  await page.waitForSelector('.ProseMirror ::-p-text(line9 here)')
})

test('whoever takes back a tick after the wheel stays where they read', async () => {
  await find('Tasks')
  await turnWheel(2000)
  await page.click('.ProseMirror li:nth-child(90) .task-checkbox')
  await page.waitForSelector('.ProseMirror [aria-checked=true]')
  await press('Control', 'z')
  await page.waitForSelector('.ProseMirror [aria-checked=true]', { hidden: true })
  expect(await scrolled()).toBe(2000)
})

test('a click leaves the page where it is, also when the engine draws the empty lines anew that the caret has left', async () => {
  await find('Pressed')
  await page.$eval('.ProseMirror', element => {
    const { editor } = element as unknown as { editor: Editor }
    // The engine keeps what it has drawn for the same text.
    for (let times = 0; times < 2; times++) {
      editor.commands.setContent(`<p>top</p><p></p><p></p><p></p>${'<p>and so on</p>'.repeat(300)}`)
      editor.commands.setTextSelection(6)
    }
  })
  await turnWheel(3000)
  await page.mouse.click(600, 400)
  await eventually(async () =>
    expect(await page.evaluate(() => getSelection()?.anchorNode?.textContent)).toBe('and so on'),
  )
  expect(await scrolled()).toBe(3000)
})

test.each<[string, () => Promise<unknown>]>([
  ['Sought', () => find('Sought')],
  ['Chosen', () => page.click('#sidebar ::-p-text(Chosen)')],
  [
    'Followed',
    async () => {
      await find('Links')
      await page.click('.ProseMirror .inline-document-link')
    },
  ],
])('a page that is opened again shows the caret: %s', async (title, open) => {
  await find(title)
  await turnWheel(9000)
  await page.mouse.click(600, 400)
  await press('End')
  // More than the pages that are kept.
  for (const other of ['Links', 'Opened', 'Clicked', 'Left', 'Links']) await find(other)
  await open()
  await page.waitForFunction(title => document.title.startsWith(title), {}, title)
  await page.waitForSelector('.ProseMirror:focus')
  const opened = await scrolled()
  await page.keyboard.type('mine')
  expect(Math.abs((await scrolled()) - opened)).toBeLessThan(50)
  expect(await seenLines()).toContainEqual(expect.stringMatching(/mine$/))
})

async function lookFor(word: string): Promise<void> {
  await press('Control', 'f')
  await page.waitForSelector('.search-bar input:focus')
  await page.keyboard.type(word)
}

test.each<[string, () => Promise<unknown>]>([
  ['a click', () => page.mouse.click(600, 400)],
  ['a search whose bar is still open', () => lookFor('line333')],
])('whoever has read on after %s comes back to where they read', async (_act, act) => {
  await find('Clicked')
  await turnWheel(9000)
  await act()
  await turnWheel(-3000)
  const left = await scrolled()
  await find('Links')
  await press('Control', '[')
  await page.waitForFunction(() => document.title.startsWith('Clicked'))
  await page.waitForSelector('.ProseMirror:focus')
  expect(await scrolled()).toBe(left)
})

test('a link brings its heading to the upper edge, where no picture above that loads later can push it away', async () => {
  await find('Links')
  await page.click('.ProseMirror .inline-document-link ::-p-text(Linked)')
  await page.waitForFunction(() => document.title.startsWith('Linked'))
  const { y } = await boxOf(page, '#editor-wrapper')
  await eventually(async () => expect((await boxOf(page, '.ProseMirror h2')).y).toBeCloseTo(y, 0))
})

test('a picture that is pasted at the end of a long page is seen as a whole', async () => {
  await find('Pasted')
  await press('Control', 'End')
  await page.keyboard.type('\n'.repeat(20))
  // Whoever pastes with the keys begins with this one.
  await press('Control')
  await pastePicture(page, 300)
  await eventually(async () => {
    const [picture, area] = [
      await boxOf(page, '.ProseMirror img[alt="moon.png"]'),
      await boxOf(page, '#editor-wrapper'),
    ]
    expect(picture.height).toBe(300)
    expect(Math.floor(picture.y + picture.height)).toBeLessThanOrEqual(area.y + area.height)
  })
})

test('each word that is looked for in a page is seen, whether one clicks in between or not', async () => {
  await find('Sought')
  for (const line of ['line110', 'line450', 'line220', 'line499', 'line333']) {
    await lookFor(line)
    await eventually(async () => expect(await seenLines()).toContain(line))
    await press('Escape')
    expect(await seenLines()).toContain(line)
    if (line === 'line220') await page.click(`.ProseMirror ::-p-text(${line})`)
  }
})

const showTask = (wanted: string) =>
  page.evaluate(async wanted => {
    const { task } = window.services.entities
    await task.showInContext(task.list().find(({ text }) => text === wanted)!)
  }, wanted)

test.each<[way: string, goal: string, go: (title: string) => Promise<unknown>]>([
  ['Find', 'The heron sits', title => find(title).then(() => lookFor('heron'))],
  ['End', 'The heron sits', title => find(title).then(() => press('Control', 'End'))],
  ['Link', 'Nest', title => find(title).then(() => page.click('.ProseMirror a'))],
  ['Task', 'feed Task', () => showTask('feed Task')],
  [
    'Search',
    'The heron sits',
    async title => {
      await press('Control', 'Shift', 'f')
      await page.waitForSelector('[role=search] input:focus')
      await page.keyboard.type(`heron ${title}`)
      await page.locator(`.search-result ::-p-text(${title})`).click()
    },
  ],
])('where one goes is still seen when the pictures above have loaded: %s', async (way, goal, go) => {
  const sizes = [
    ['png', 900, 1800],
    ['jpeg', 1600, 400],
    ['webp', 900, 1800],
    ['jpeg', 900, 1200],
  ] as const
  const pictures = await page.evaluate(
    sizes =>
      sizes.map(([type, width, height]) => {
        const canvas = Object.assign(document.createElement('canvas'), { width, height })
        canvas.getContext('2d')!.fillRect(0, 0, width, height)
        return canvas.toDataURL(`image/${type}`).split(',')[1]!
      }),
    [...sizes, ...sizes, ...sizes],
  )
  const names = pictures.map((_, at) => `${way}${at}.${sizes[at % 4]![0]}`)
  for (const [at, name] of names.entries()) await writeFile(join(application.folder, name), pictures[at]!, 'base64')
  const task = `- [ ] feed ${way} start:date:${Date.now()}`
  const blocks = [
    '[Down](#nest)',
    ...names.flatMap(name => [`![](${name})`, 'and so on']),
    '## Nest',
    task,
    'The heron sits',
  ]
  const title = `Album${way}`
  await writeFile(join(application.folder, `${title}.md`), blocks.join('\n\n'))
  await page.waitForFunction(
    title => window.services.entities.page.list().some(page => page.title === title),
    {},
    title,
  )

  const session = await page.createCDPSession()
  await session.send('Network.enable')
  const slow = { offline: false, latency: 700, downloadThroughput: -1, uploadThroughput: -1 }
  await session.send('Network.emulateNetworkConditions', slow)
  await go(title)
  await page.waitForFunction(
    name => document.querySelector<HTMLImageElement>(`.ProseMirror [src*="${name}"]`)?.naturalWidth,
    {},
    names.at(-1)!,
  )
  await session.detach()
  await eventually(async () => expect(await seenLines()).toContainEqual(expect.stringContaining(goal)))
  await new Promise(resolve => setTimeout(resolve, 500))
  expect(await seenLines()).toContainEqual(expect.stringContaining(goal))
})
