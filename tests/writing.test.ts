import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Editor } from '@tiptap/core'
import type { KeyInput, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { signedLines } from '@/shared/pageHtml/fixtures/signedLines'
import { boxOf } from './harness/boxOf'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { openPage } from './harness/openPage'
import { type Application, startApplication } from './harness/startApplication'

let application: Application
let page: Page

beforeAll(async () => {
  application = await startApplication({
    files: {
      'Notes.md': 'start',
      'Garden plan.md': '## Beds\n\nRoses and #work.\n\n## Paths\n\nGravel, #walk, #walkers',
      'My Day/2024-01-05.md': 'After #work a long #walk',
    },
  })
  page = application.page
  await openFirstVault(page)
  await exposeServices(page)
})
afterAll(() => application.remove())

const file = (title: string) => readFile(join(application.folder, `${title}.md`), 'utf8')
const inFile = (title: string, text: string | RegExp) => eventually(async () => expect(await file(title)).toMatch(text))
const textsOf = (selector: string) => page.$$eval(selector, all => all.map(({ textContent }) => textContent.trim()))
const shows = (selector: string, texts: unknown[]) =>
  eventually(async () => expect(await textsOf(selector)).toEqual(texts))
const offers = (...texts: unknown[]) => shows('.suggestion-list button', texts)
const click = (selector: string) => page.locator(selector).click()
const type = (text: string) => page.keyboard.type(text)

async function press(...strokes: string[]): Promise<void> {
  for (const stroke of strokes) {
    const keys = stroke.split('+') as KeyInput[]
    for (const key of keys) await page.keyboard.down(key)
    for (const key of keys.toReversed()) await page.keyboard.up(key)
  }
}

const open = (title: string) => openPage(page, title)

/** Gives the page "Notes" another text. The caret stands at "|"; between two of them lies the selection. */
async function write(html: string): Promise<void> {
  await open('Notes')
  await page.evaluate(content => {
    const { editor } = document.querySelector('.ProseMirror') as unknown as { editor: Editor }
    editor.commands.setContent(content, { parseOptions: { preserveWhitespace: 'full' } })
    const positions: number[] = []
    editor.state.doc.descendants((node, pos) => {
      for (const { index } of node.text?.matchAll(/\|/g) ?? []) positions.push(pos + index)
    })
    for (const from of positions.toReversed()) editor.commands.deleteRange({ from, to: from + 1 })
    const [from = 1, to = from + 1] = positions
    editor.view.focus()
    editor.commands.setTextSelection({ from, to: to - 1 })
  }, html)
}

const task = (text: string) => `<li><div data-type="taskItemContent" id="${text}" completed="false">${text}</div></li>`

/** The page in few signs: without ids, and with tasks as markdown writes them. */
function holds(expected: string): Promise<void> {
  return eventually(async () => {
    const html = await page.$eval('.ProseMirror', text => (text as unknown as { editor: Editor }).editor.getHTML())
    const short = html
      .replace(/<div data-type="taskItemContent"[^>]*>/g, '[ ] ')
      .replace(/ (?:data-id|id|class|target|rel|spellcheck|colspan|rowspan|style)="[^"]*"|<\/div>/g, '')
      .replaceAll('inline-document-link', 'link')
    expect(short.replace(/(?<=.)<p><\/p>$/, '')).toBe(expected)
  })
}

test('"/" offers commands while it is typed, and nowhere else', async () => {
  await write('<p>|</p>')
  await type('/')
  await offers('Task', 'Link Page', 'Template', 'Image', 'Code Block', 'Table', 'Equation', 'Mermaid')
  await type('T')
  await offers('Task', 'Template', 'Table')
  await press('Escape')
  await type('a')
  await offers()
  await press('ArrowLeft', 'End')
  await type(' a/t')
  await offers()
  await type(' /ta')
  await press('ArrowUp', 'Enter')
  await page.waitForSelector('.ProseMirror th')
})

test.each([
  ['<p>|</p>', '<ul><li>[ ] x</li></ul>'],
  ['<p>|rest</p>', '<ul><li>[ ] xrest</li></ul>'],
  ['<p>one |two</p>', '<p>one </p><ul><li>[ ] xtwo</li></ul>'],
  ['<ul><li><p>|one</p></li></ul>', '<ul><li>[ ] xone</li></ul>'],
  ['<ul><li><p>one |two</p></li></ul>', '<ul><li><p>one </p></li><li>[ ] xtwo</li></ul>'],
])('"/task" in %s', async (before, after) => {
  await write(before)
  await type('/task\nx')
  await holds(after)
})

test('"/image" leaves nothing behind when no image is chosen', async () => {
  await write('<p>bay |</p>')
  await type('/image')
  await offers('Image')
  await page.evaluate(() => {
    const { prototype } = HTMLInputElement
    prototype.click = function () {
      Reflect.deleteProperty(prototype, 'click')
      this.dispatchEvent(new Event('cancel'))
    }
  })
  await press('Enter')
  await holds('<p>bay </p>')
})

test('"/code" keeps what a link and a formula say', async () => {
  await write('<p>see <inline-document-link id="gone" title="Plan"></inline-document-link> |</p>')
  await type('/code\n')
  await holds('<pre><code>see Plan </code></pre>')
})

const items = (...lines: string[]) => lines.map(line => `<li><p>${line}</p></li>`).join('')
const code = '<pre><code>x\n\ny</code></pre>'
const rule = { 'text/html': '<hr>' }

test.each([
  [
    'an empty line gives way, and the numbers go on',
    `<ol>${items('a', '|', 'b')}</ol>`,
    rule,
    `<ol>${items('a')}</ol><hr><p></p><ol start="2">${items('b')}</ol>`,
  ],
  [
    'an item keeps what hangs below it',
    `<ul><li><p>b|c</p><ul>${items('d')}</ul></li>${items('e')}</ul>`,
    { 'text/html': code },
    `<ul><li><p>bc</p><ul>${items('d')}</ul></li></ul>${code}<p></p><ul>${items('e')}</ul>`,
  ],
  [
    'what follows in nested lists goes on below it',
    `<ul><li><p>a</p><ol><li><p>b</p><ul>${items('c|', 'd')}</ul></li>${items('e')}</ol></li>${items('f')}</ul>`,
    { 'text/html': code },
    `<ul><li><p>a</p><ol><li><p>b</p><ul>${items('c')}</ul></li></ol></li></ul>${code}` +
      `<p></p><ul>${items('d')}</ul><ol start="2">${items('e')}</ol><ul>${items('f')}</ul>`,
  ],
  [
    'markdown is read',
    `<ul>${items('a|')}</ul>`,
    { 'text/plain': '```\nx\n\ny\n```' },
    `<ul>${items('a')}</ul>${code}`,
  ],
  ['code stays code behind words, too', '<p>a|b</p>', { 'text/html': code }, `<p>a</p>${code}<p>b</p>`],
  ['one line stays words', `<ul>${items('a|')}</ul>`, { 'text/html': '<h1>b</h1>' }, `<ul>${items('ab')}</ul>`],
  ['a list begins below', '<p>a|</p>', { 'text/plain': '1. b\n2. c' }, `<p>a</p><ol>${items('b', 'c')}</ol>`],
  ['a date stays a date', '<p>on |</p>', { 'text/plain': '12. May' }, '<p>on 12. May</p>'],
  ['a name stays a name', '<p>|</p>', { 'text/plain': 'M. Weber' }, '<p>M. Weber</p>'],
])('blocks pasted into a line: %s', async (_name, before, texts, after) => {
  await write(before)
  await page.$eval(
    '.ProseMirror',
    (editor, texts) => {
      const clipboardData = new DataTransfer()
      for (const [type, text] of Object.entries(texts)) clipboardData.setData(type, text)
      editor.dispatchEvent(new ClipboardEvent('paste', { bubbles: true, cancelable: true, clipboardData }))
    },
    texts,
  )
  await holds(after)
})

test('"[[" links an old page and a new one, which show a preview and know the way back', async () => {
  await write('<p>|</p>')
  await type('[[none yet')
  await press('Escape')
  await type(' [[gard')
  await offers('Garden plan', 'Create: gard')
  // Nothing is lost of what a quick hand writes while the search is still at work.
  await type('\n and [[Seeds\n of [[gard\nit, [[garden plan]].')
  const garden = '<link title="Garden plan"></link>'
  await holds(`<p>[[none yet ${garden} and <link title="Seeds"></link> of ${garden}it, ${garden}.</p>`)
  await inFile('Notes', /\[\[Garden plan.*\]\] and \[\[Seeds.*\]\] of/)

  await page.hover('.inline-document-link')
  await page.waitForSelector('.page-preview ::-p-text(Gravel)')
  await click('.ProseMirror .inline-document-link')
  await click('::-p-text(1 Link)')
  await shows('.links-dropdown > *', ['BACKLINKS', 'Notes'])
  await click('.links-dropdown .document-link')
  await page.waitForFunction(() => document.title.startsWith('Notes'))
})

test('all links to a page that is gone lead to the same new one', async () => {
  const link = '<inline-document-link id="gone" title="Lost"></inline-document-link>'
  await write(`<p>${link} and ${link}.</p>`)
  for (const place of ['first', 'last']) {
    await open('Notes')
    await click(`.ProseMirror p > span:${place}-of-type > .inline-document-link`)
    await page.waitForFunction(() => document.title.startsWith('Lost'))
  }
  const titles = await page.evaluate(() => window.services.entities.page.list().map(({ title }) => title))
  expect(titles.filter(title => title === 'Lost')).toHaveLength(1)
})

test('an unfinished link that comes from the stored page is given up in its own place', async () => {
  await open('Garden plan')
  await page.evaluate(async () => {
    const link = '<inline-document-link id="new"></inline-document-link>'
    await window.services.entities.page.create({ title: 'Draft', content: `<p>one</p><p>a${link}b${link}</p>` })
  })
  await open('Draft')
  await page.waitForSelector('.inline-search input:focus')
  await press('Escape')
  await holds('<p>one</p><p>a[[b<link></link></p>')
})

test.each([
  ['[[garden plan#Beds]].', '<p><link oc="#Beds" title="Garden plan"></link>.</p>'],
  ['[[Garden plan|beds\n.', '<p><link oc="|beds" title="Garden plan"></link>.</p>'],
  ['[[notes\n', '<p><link title="My notes"></link></p>'],
  ['[[#Beds]].', '<p>[[#Beds]].</p>'],
  ['run [[ -f .env ]] && source it\n', '<p>run [[ -f .env ]] &amp;&amp; source it</p>'],
])('"%s", typed, means what it does in a file', async (typed, after) => {
  await page.evaluate(async () => {
    const { page: pages } = window.services.entities
    if (!pages.list().some(({ title }) => title === 'My notes')) await pages.create({ title: 'My notes' })
  })
  await write('<p>|</p>')
  await type(typed)
  await holds(after)
})

test('signs around words mean the same when typed and when pasted', async () => {
  const lines = signedLines.map(({ line }) => line)
  const after = signedLines.map(({ html }) => `<p>${html.replace(/ class="[^"]*"/g, '')}</p>`).join('')
  await write('<p>|</p>')
  await type(lines.join('\n'))
  await holds(after)

  await write('<p>|</p>')
  await page.$eval(
    '.ProseMirror',
    (editor, text) => {
      const clipboardData = new DataTransfer()
      clipboardData.setData('text/plain', text)
      editor.dispatchEvent(new ClipboardEvent('paste', { bubbles: true, cancelable: true, clipboardData }))
    },
    lines.join('\n'),
  )
  await holds(after)
})

test('a formula that was begun with "$$" also ends with it', async () => {
  await write('<p>|</p>')
  await type('$$p^2 = 1$$where p')
  await holds('<block-katex-component expression="p^2 = 1"></block-katex-component><p>where p</p>')

  // Lists and tables hold no blocks in markdown.
  for (const [start, end] of [
    ['<ul><li><p>', '</p></li></ul>'],
    ['<table><tbody><tr><td><p>', '</p></td></tr></tbody></table>'],
  ]) {
    await write(`${start}|${end}`)
    await type('$$p^2 = 1$$ where p')
    await holds(`${start}<inline-katex-component expression="p^2 = 1"></inline-katex-component> where p${end}`)
  }
})

test('what is typed into an unfinished link outlives its page', async () => {
  await write('<p>|</p>')
  await type('see [[some words')
  await open('Garden plan')
  await inFile('Notes', /^see \[\[some words\n$/)
})

test('"#" offers labels before a list takes the keys, and Ctrl with a click lists their pages', async () => {
  await write('<ul><li><p>|</p></li></ul><p><code>#code</code> a#b</p>')
  await type('#w')
  await offers('#work', '#walk', '#walkers')
  await press('Escape')
  await offers()
  await type('a')
  await press('Tab')
  await holds('<ul><li><p>#walk </p></li></ul><p><code>#code</code> a#b</p>')
  await shows('.ProseMirror .label', ['#walk'])
  await inFile('Notes', '#walk')

  await page.keyboard.down('Control')
  await click('.ProseMirror .label')
  await page.keyboard.up('Control')
  const day = 'Friday, Jan 5, 2024'
  const titles = () => textsOf('.page-row .title')
  await eventually(async () => expect((await titles()).sort()).toEqual([day, 'Garden plan', 'Notes']))
  await click('.definition-banner .remove')
  await page.waitForSelector('.definition-banner', { hidden: true })
  expect(await titles()).not.toContain(day)
})

test('behind a label that exists Enter belongs to the text, and an arrow chooses a longer one', async () => {
  await write('<p>|</p>')
  await type('#walk')
  await offers('#walkers')
  await type('\n#walk')
  await offers('#walkers')
  await press('ArrowDown', 'Enter')
  await holds('<p>#walk</p><p>#walkers </p>')
})

test('a change from elsewhere beside a label offers nothing to somebody who has left the text', async () => {
  await write('<p>|</p>')
  await type('#wal')
  await offers('#walk', '#walkers')
  await click('[aria-label="Title"]')
  await page.evaluate(() => {
    const { editor } = document.querySelector('.ProseMirror') as unknown as { editor: Editor }
    editor.commands.insertContentAt(1, 'see ', { updateSelection: false })
  })
  await holds('<p>see #wal</p>')
  await offers()
})

test('a date that is typed in a task is offered, and a rejected one stays as text', async () => {
  await write('<p>|</p>')
  await type('[] pay rent every month')
  await shows('.date-decoration', ['every month'])
  await type('\n\ncall Ann tomorrow at 5')
  await offers('tomorrow 5PM')
  const [list, date] = [await boxOf(page, '.suggestion-list'), await boxOf(page, '.date-decoration')]
  expect(list.x).toBeCloseTo(date.x + date.width, -1)
  await click('.suggestion-list button')
  await type('\nplan friday')
  await shows('.date-decoration', ['friday'])
  await press('Escape')
  await type(' party')
  await offers()
  await inFile(
    'Notes',
    /pay rent +start:.*MONTHLY.*\n.*call Ann +start:dateTime:\d+ (?!.*rrule).*\n.*plan friday party/,
  )
})

test('Enter takes the date that was typed up to it, and the next word stands apart', async () => {
  await write('<p>|</p>')
  await type('[] buy 1/2 kg flour\ncall Bo friday 15:30\nWater')
  await holds('<ul><li>[ ] buy 1/2 kg flour</li><li>[ ] call Bo Water</li></ul>')
  await inFile('Notes', /buy 1\/2 kg flour\s*\n.*call Bo Water +start:dateTime:\d+/)
})

test('a task does not keep the date of the line above beside another one in its words', async () => {
  await write('<p>|</p>')
  await type('[] wash the car tomorrow 9:00\n\nfetch the van saturday 5pm')
  await shows('.date-decoration', ['saturday 5pm'])
  await inFile('Notes', /wash the car +start:.*\n.*fetch the van saturday 5pm +start:/)
  await press('ArrowUp')
  await inFile('Notes', /wash the car +start:.*\n.*fetch the van saturday 5pm\s*$/)
  await press('Control+Z')
  await inFile('Notes', /fetch the van saturday 5pm +start:/)

  await press('End')
  await type('\nfeed the cat until friday\nfix the fridge')
  await press('ArrowUp')
  await inFile('Notes', /feed the cat until friday\s*\n.*fix the fridge +start:/)

  await write('<p>|</p>')
  await type('[] gym tomorrow\n\nMilch kaufen heute\nread today at 11:59pm\n\nBrot kaufen heute\nwalk')
  await inFile(
    'Notes',
    /Milch kaufen heute\s*\n.*read +start:dateTime.*\n.*Brot kaufen heute +start:date:.*\n.*walk +start:date:/,
  )

  await write('<h2>May 5 2040</h2><p>|</p>')
  await type('[] walk at 9am\n\ngym at 6\nread')
  await inFile('Notes', /walk +start:dateTime.*\n.*gym at 6 +start:date:.*\n.*read +start:date:/)
})

test('an hour joins the date of its line or heading, and not that of the line above', async () => {
  await write('<p>|</p>')
  await type('[] call Ann may 5 2040\nat 5')
  await offers(expect.stringMatching(/May 2040 5PM/))
  await type('\n\ncall Bo at 5')
  await offers(expect.not.stringContaining('May'))
  await press('Escape')
  await type('\ncall Cid may 5 2040 at 5\nat 4')
  await offers(expect.stringMatching(/May 2040 4PM/))
  await press('Escape')
  await type('\ncall Dan tomorrow')
  await offers('tomorrow')
  await press('Enter', 'Control+Z', 'Control+Backspace')
  await type('at 7')
  await offers(expect.not.stringContaining('May'))
  await press('Escape')
  await write('<h2>May 5 2040:</h2><p>|</p>')
  await type('[] call Eve at 5')
  await offers(expect.stringMatching(/May 2040 5PM/))
  await type('\n')
  await press('ArrowUp', 'ArrowDown', 'Home')
  await type('may 6 2040 ')
  await offers(expect.stringMatching(/6 May 2040 5PM/))
})

test('what is mended in a date counts as typed, also in the middle of a word', async () => {
  await write('<p>|</p>')
  await type('[] call Ann tomorroww')
  await offers()
  await press('Backspace')
  await offers('tomorrow')
  await type(' 6am')
  await press('ArrowLeft', 'ArrowLeft', 'Backspace')
  await type('9')
  await offers('tomorrow 9AM')
  await type('\n')
  await shows('.task-text', ['call Ann tomorrow 9AM'])
})

test('a shift keeps its words, unless somebody writes on as if they had gone', async () => {
  await write('<p>|</p>')
  await type('[] mon 9-17\n\ntue 9-17\n\ntomorrow 2pm\ngym\nmilk')
  await holds('<ul><li>[ ] mon 9-17</li><li>[ ] tue 9-17</li><li>[ ] gym</li><li>[ ] milk</li></ul>')
  await inFile('Notes', /mon 9-17 +start:dateTime.*\n.*tue 9-17 +start:dateTime.*\n.*gym +start:dateTime/)
  await write('<p>|</p>')
  await type('[] wed 9-17\n')
  await press('Control+Z')
  await type('h')
  await holds('<ul><li>[ ] wed 9-17h</li></ul>')
})

test('whoever splits a line takes over no date from it', async () => {
  await write('<p>|</p>')
  await type('[] call Ann friday, buy milk')
  await shows('.date-decoration', ['friday'])
  await press(...Array<string>(8).fill('ArrowLeft'), 'Backspace')
  await offers()
  await type('\n')
  await holds('<ul><li>[ ] call Ann friday,</li><li>[ ] buy milk</li></ul>')
  await inFile('Notes', /call Ann friday,\s*\n.*buy milk\s*$/)
})

test('whoever splits a line before a date leaves the date of the line above to the words that stay', async () => {
  await write('<p>|</p>')
  await type('[] call Bo tomorrow')
  await offers('tomorrow')
  await type('\n\nbuy milk, call Ann friday')
  await shows('.date-decoration', ['friday'])
  await press(...Array<string>(15).fill('ArrowLeft'), 'Enter')
  await inFile('Notes', /call Bo +start:.*\n.*buy milk, +start:.*\n.*call Ann friday/)
})

test('Enter takes a date at the end of its line and where it is typed, and makes two lines elsewhere', async () => {
  await write('<p>|</p>')
  await type('[] calll Ann tomorrow')
  await press(...Array<string>(13).fill('ArrowLeft'), 'Backspace')
  await offers()
  await press('End')
  await offers('tomorrow')
  await type('\n about the car')
  await press(...Array<string>(13).fill('ArrowLeft'))
  await type('friday ')
  await offers(expect.any(String))
  await press('ArrowLeft', 'ArrowLeft')
  await offers()
  await press('End', 'Enter', 'Home')
  await type('feed the cat tomorrow at 8am\n\n')
  await holds('<ul><li>[ ] feed the cat</li><li>[ ] call Ann about the car</li></ul>')
})

test('a date that stood in a line stays text until somebody adds to it', async () => {
  await write(`<ul>${task('Sumarise what Dana said on monday')}${task('call Ann friday|')}</ul>`)
  await press('ArrowUp', 'Home', 'ArrowRight', 'ArrowRight')
  await type('m')
  await press('End')
  await offers()
  await press('ArrowDown', 'End')
  await type(' ')
  await offers(expect.any(String))
  await type('3pm')
  await offers(expect.stringContaining('3PM'))
  await type('\n')
  await holds('<ul><li>[ ] Summarise what Dana said on monday</li><li>[ ] call Ann</li></ul>')
  await write(`<ul>${task('prepare friday meeting|')}</ul>`)
  await type(' friday with Ann')
  await offers(expect.any(String))
})

test('a line keeps its date when another is typed before it, and when it was joined with the one above', async () => {
  const date = `date:${Date.UTC(2040, 4, 4, 10)}`
  const keepsDate = () => inFile('Notes', new RegExp(`gym +start:date:(?!.*${date}).*\n.*report +start:${date}`))
  await write(`<ul>${task('report').replace('>report', ` start="${date}">report`)}${task('milk|')}</ul>`)
  await press('ArrowUp', 'Home')
  await type('gym may 5 2040')
  await offers(expect.any(String))
  await type('\n\n')
  await keepsDate()
  // As a task of its own and as a subtask.
  for (const level of [[], ['Tab']]) {
    for (const joining of [['Backspace'], ['ArrowUp', 'End', 'Delete']]) {
      await press(...level, ...joining)
      await holds('<ul><li>[ ] gymreport</li><li>[ ] milk</li></ul>')
      await press('Enter')
      await keepsDate()
    }

    // An empty line between them gives its date to nobody.
    for (const removing of [['Backspace'], ['ArrowUp', 'Delete']]) {
      await press(...level, 'ArrowUp', 'End', 'Enter', 'ArrowDown', ...removing)
      await holds('<ul><li>[ ] gym</li><li>[ ] report</li><li>[ ] milk</li></ul>')
      await keepsDate()
    }
  }
})

test('a key finishes a repeating task after Enter has confirmed it', async () => {
  await write(`<ul>${task('a|').replace('>a', ' rrule="a:RRULE:FREQ=DAILY">a')}</ul>`)
  await press('Control+Shift+X')
  await page.waitForSelector('[aria-label="Finish the repeating task?"] :focus')
  await press('Enter')
  await page.waitForSelector('.completed .task-text')
})

test('a tick is played forwards and backwards, and leaves no player behind', async () => {
  await write(`<ul>${task('a')}</ul>`)
  for (const isTicked of [true, false]) {
    await Promise.all([page.waitForSelector('.tick-box svg'), click('.tick-box')])
    await page.waitForSelector(`.tick-box[aria-checked="${isTicked}"]:empty`)
  }
})

test('a mention shows its occurrence of a repeating event, and the store learns of its page', async () => {
  await page.evaluate(() => {
    const at = (time: string) => ({ dateTime: new Date(`2024-01-01T${time}Z`), timeZone: 'UTC' })
    const event = { summary: 'Standup', recurrence: ['RRULE:FREQ=DAILY'], start: at('09:00'), end: at('09:30') }
    return window.services.entities.event.saveToStore({ id: 'google_calendar_a', ...event })
  })
  const id = 'google_calendar_a_20240105T090000Z'
  await write(`<p><inline-event id="${id}"></inline-event><inline-event id="gone"></inline-event>|</p>`)
  await shows('.inline-document-link .name', ['Standup', 'Event deleted'])
  expect(await page.evaluate(id => window.services.entities.event.byId(id)?.linkedDocumentId, id)).toBeTruthy()
  await press('Backspace')
  await shows('.inline-document-link .name', ['Standup'])
})

test('notes of a meeting keep its name and day, which a calendar forgets', async () => {
  await page.evaluate(() => {
    const start = { dateTime: new Date(2024, 0, 5, 9), timeZone: 'UTC' }
    return window.services.entities.event.saveToStore({ id: 'review', summary: 'Review', start, end: start })
  })
  await write('<p><inline-event id="review"></inline-event>|</p>')
  await type(' went well')
  await inFile('Notes', /<inline-event id="review" name="Review" day="2024-01-05">Review<\/inline-event> went well/)
  // As Google leaves a cancelled day.
  await page.evaluate(() => {
    const cancelled = { id: 'review', status: 'cancelled', summary: '', start: null, end: null } as const
    return window.services.entities.event.saveToStore(cancelled)
  })
  await shows('.inline-document-link', ['Review 5 Jan 2024'])
  await type(' without Bob')
  await inFile(
    'Notes',
    /<inline-event id="review" name="Review" day="2024-01-05">Review<\/inline-event> went well with/,
  )
  await page.evaluate(() => window.services.entities.event.delete('review'))
  await shows('.inline-document-link', ['Review 5 Jan 2024'])
})

test('a template is inserted with tasks of its own', async () => {
  const content =
    '<h2 data-id="h">Day</h2><ul><li><div data-type="taskItemContent" id="own" completed="false">plan</div></li></ul>'
  await page.evaluate(async content => {
    await window.services.entities.page.create({ title: 'Routine', template: true, content })
  }, content)
  await write('<p>one</p><p>|</p>')
  await type('/temp\n')
  await offers('Routine', 'Go to templates')
  await type('rou\n')
  await holds('<p>one</p><h2>Day</h2><ul><li>[ ] plan</li></ul>')
  expect(await page.$('#own')).toBeNull()
})

test('an hour that is typed in a template is one of today, also when it is over', async () => {
  await page.evaluate(async () => {
    const { entities, tabs } = window.services
    const template = await entities.page.create({ title: 'Morning', template: true })
    await tabs.openTab(tabs.createNewTabObject(template.id, 'document'))
  })
  await page.waitForSelector('[role="textbox"][aria-label="Morning"]')
  await click('.ProseMirror')
  await type('[] take pills 12:01am')
  await offers('today 12:01AM')
  await press('Escape')
})

test('the menu of a selection formats it, with the pointer and with keys', async () => {
  await write('<p>one |two| three</p>')
  await click('.bubble-menu [aria-label="Bold"]')
  await click('[aria-label="Color of the highlight"]')
  await click('.a-color-picker [aria-label="lime"]')
  await page.waitForSelector('.ProseMirror strong mark[data-color$="0.4)"]')
  await click('[aria-label="Clear Formatting"]')
  await click('.bubble-menu [aria-label="More"]')
  await click('[aria-label="Superscript"]')
  await holds('<p>one <sup>two</sup> three</p>')

  await write('<p>one |two| three</p>')
  await page.waitForSelector('.bubble-menu')
  await press('Tab', 'End', 'ArrowLeft', 'Enter')
  await page.waitForSelector('[placeholder="Paste in or type URL"]:focus')
  await type('example.org\n!')
  await holds('<p>one <a href="https://example.org">two</a>! three</p>')

  // What cannot be linked leaves the link as it is.
  await write('<p>one <a href="https://example.org">|two|</a> three</p>')
  await page.waitForSelector('.bubble-menu')
  await press('Alt+F10', 'End', 'ArrowLeft', 'Enter')
  await page.waitForSelector('[placeholder="Paste in or type URL"]:focus')
  await press('Control+a')
  await type('ftp://example.org\n')
  await page.waitForSelector('.bubble-menu [role="alert"]')
  await press('Control+a')
  await type('no address\n')
  await page.waitForSelector('.bubble-menu [role="alert"]')
  await press('Escape')
  await holds('<p>one <a href="https://example.org">two</a> three</p>')
  await press('Tab', 'Enter')
  await page.waitForSelector('.convert-menu:focus')
  await press('ArrowDown', 'ArrowDown', 'Enter')
  await type('!')
  await holds('<h1>one <a href="https://example.org">two!</a> three</h1>')
})

test.each([
  [
    'List',
    '<p>|a</p><h2>b</h2><ol><li><p>c|</p></li></ol>',
    '<ul><li><p>a</p></li><li><p>b</p></li><li><p>c</p></li></ul>',
  ],
  ['List', `<ul>${task('a')}${task('b').replace('>b<', '>|b|<')}</ul>`, '<ul><li>[ ] a</li><li><p>b</p></li></ul>'],
  ['List', '<ol><li><p>a</p></li><li><p>|b|</p></li></ol>', '<ol><li><p>a</p></li></ol><ul><li><p>b</p></li></ul>'],
  ['Task', '<p>|a</p><p>b|</p>', '<ul><li>[ ] a</li><li>[ ] b</li></ul>'],
  ['Code Block', '<p>|a <strong>b</strong>|</p>', '<pre><code>a **b**</code></pre>'],
  ['Page Link', '<p>a |Idea|</p>', '<p>a <link title="Idea"></link> </p>'],
])('"%s" converts %s', async (entry, before, after) => {
  await write(before)
  await click('.bubble-menu button')
  await click(`.convert-menu ::-p-xpath(.//button[starts-with(normalize-space(), "${entry}")])`)
  await holds(after)
})

test('what is typed after lines became tasks goes behind them', async () => {
  await write('<p>|a</p><p>b|</p>')
  await click('.bubble-menu button')
  await click('.convert-menu ::-p-xpath(.//button[starts-with(normalize-space(), "Task")])')
  await holds('<ul><li>[ ] a</li><li>[ ] b</li></ul>')
  await type('x')
  await holds('<ul><li>[ ] a</li><li>[ ] bx</li></ul>')
})

test('an equation that is undone and made again has its source', async () => {
  await write('<p>|</p>')
  await type('/equation\n')
  await page.waitForSelector('.ProseMirror textarea:focus')
  await type('x')
  await press('Escape', 'Control+z', 'Control+z')
  await shows('.ProseMirror .embed', [])
  await press('Control+Shift+z', 'Control+Shift+z')
  await holds('<block-katex-component expression="x"></block-katex-component>')
})

test('the cells of a column are aligned as it says', async () => {
  await write('<table><tr><td style="text-align: right"><p>1|</p></td></tr></table>')
  expect(await page.$eval('.ProseMirror td p', line => getComputedStyle(line).textAlign)).toBe('right')
})

test.each([
  { name: 'in a table that is wider than the page', word: 'Transportation', count: 13, column: 'td' },
  { name: 'at the end of the table', word: 'Transportation', count: 2, column: 'td:last-child' },
  { name: 'in Hebrew', word: 'תחבורה', count: 3, column: 'td', isTurned: true },
])('a column $name gets the width to which its border is dragged', async ({ word, count, column, isTurned }) => {
  const table = `<p>|a</p><table><tr>${`<td><p>${word}</p></td>`.repeat(count)}</tr></table>`
  await write(table)
  const before = await boxOf(page, `.ProseMirror ${column}`)
  const [x, outwards] = isTurned ? [before.x + 2, -1] : [before.x + before.width - 2, 1]
  const y = before.y + 10
  await page.mouse.move(x - 5 * outwards, y)
  await page.mouse.move(x, y)
  await page.waitForSelector('.column-resize-handle')
  await page.mouse.down()
  await page.mouse.move(x + 100 * outwards, y, { steps: 5 })
  const dragged = await boxOf(page, `.ProseMirror ${column}`)
  await page.mouse.up()
  await page.waitForSelector('td[colwidth]')
  const after = await boxOf(page, `.ProseMirror ${column}`)
  await write(table)
  const plain = await boxOf(page, `.ProseMirror ${column}`)
  expect([dragged, after, plain].map(({ width }) => Math.round(width - before.width))).toEqual([100, 100, 0])
})

test('in Hebrew a number stands beside its bullet, also in a list within another, and a table begins on the right', async () => {
  const table = `<table><tr>${'<td><p>תחבורה</p></td>'.repeat(20)}</tr></table>`
  await write(`<ul><li><p>|שלום</p><ul><li><p>120</p></li></ul></li></ul>${table}`)
  expect(await page.$eval('.ProseMirror li li p', line => getComputedStyle(line).textAlign)).toBe('right')
  const [text, first] = await Promise.all(['.ProseMirror', '.ProseMirror td'].map(part => boxOf(page, part)))
  expect(Math.abs(first!.x + first!.width - text!.x - text!.width)).toBeLessThan(3)
})

test('on paper a table of many columns is whole', async () => {
  const [wide, plain] = ['<td colwidth="900"><p>a</p></td>', '<td><p>Transportation</p></td>']
  await write(`<p>|a</p><table><tr>${wide}${plain.repeat(12)}</tr></table>`)
  await page.emulateMediaType('print')
  await page.evaluate(() => dispatchEvent(new Event('beforeprint')))
  const [text, table] = await Promise.all(['.ProseMirror', '.ProseMirror table'].map(part => boxOf(page, part)))
  await page.emulateMediaType()
  expect(table!.x + table!.width).toBeLessThanOrEqual(text!.x + text!.width)
})

test('paper shows no selection', async () => {
  await write(
    '<p>|a</p><table><tr><td><p>b</p></td></tr></table><block-katex-component expression="c"></block-katex-component>',
  )
  await press('Control+a')
  await page.waitForSelector('.embed--block.in-selection')
  await page.emulateMediaType('print')
  const grounds = await page.$$eval('.in-selection td, .embed--block', all => {
    return all.map(part => getComputedStyle(part, '::after').backgroundColor)
  })
  await page.emulateMediaType()
  expect(grounds).toEqual(['rgba(0, 0, 0, 0)', 'rgba(0, 0, 0, 0)'])
})

test.each([
  { name: 'a long table begins', below: `<table>${'<tr><td><p>b</p></td></tr>'.repeat(60)}</table>` },
  { name: 'sections of one line each begin', below: '<h2>b</h2><p>c</p>'.repeat(25) },
])('on paper $name on the sheet of the line above', async ({ below }) => {
  await write(`<p>|a</p>${below}`)
  const paper = Buffer.from(await page.pdf()).toString('latin1')
  expect(paper.match(/\/Type \/Page\b/g)).toHaveLength(2)
})

test('a table has its tools beside it while the caret is in a cell', async () => {
  await write('<p>|a</p><table><tr><td><p>a</p></td></tr></table>')
  expect(await page.$('[aria-label="Add row below"]')).toBeNull()
  await click('.ProseMirror td')
  await click('[aria-label="Add row below"]')
  await shows('.ProseMirror td', ['a', ''])
  const [table, menu] = await Promise.all(
    ['.tableWrapper', '.table-menu'].map(async selector => (await (await page.$(selector))!.boundingBox())!),
  )
  expect(menu!.x).toBeGreaterThanOrEqual(table!.x + table!.width)

  await write('<table><tr><td><p>|a</p></td><td><p>b</p></td></tr></table>')
  await press('End', 'Shift+ArrowRight')
  await page.waitForSelector('[aria-label="Split cells"]:disabled')
  await click('[aria-label="Merge cells"]')
  await page.waitForSelector('td[colspan="2"]')

  await write('<table><tr><td><p>a|</p></td></tr></table>')
  await press('Alt+F10', 'ArrowRight', 'Enter')
  await type('!')
  await shows('.ProseMirror td', ['a!', ''])
})

test('find steps through the matches, follows edits and leaves the caret behind the last one', async () => {
  await write('<p>|a-b| A<strong>-B</strong></p><p>a-</p><p>b a-b</p>')
  await press('Control+f')
  await shows('.search-bar .count', ['1 / 3'])
  await click('[aria-label="Previous result"]')
  await shows('.search-bar .count', ['3 / 3'])
  await click('.ProseMirror p:nth-child(2)')
  await type('b')
  await shows('.search-bar .count', ['4 / 4'])
  await click('.search-bar input')
  await press('Enter', 'Escape')
  await type('x')
  await holds('<p>a-bx A<strong>-B</strong></p><p>a-b</p><p>b a-b</p>')
  await shows('.search-result, .search-bar', [])
})

test('the side panel, an icon and a restored version; all is the same after a restart', async () => {
  await open('Garden plan')
  await press('Control+Shift+p')
  await shows('.outline-entry', ['Garden plan', 'Beds', 'Paths'])
  await click('.outline-entry:last-child')
  await type('New ')
  await inFile('Garden plan', '## New Paths')

  await click('[aria-label="Options of the page"]')
  await click('::-p-text(Version History)')
  await page.waitForSelector('.version-history ::-p-text(Gravel)')
  await click('.version-history ::-p-text(Restore)')
  await click('.confirm-dialog .primary')
  await inFile('Garden plan', '## Paths')

  await click('.page-icon')
  await page.waitForSelector('.emoji-dropdown input:focus')
  await type('tulip\n')
  await inFile('Garden plan', /icon: .*(?:🌷|1F337)/i)

  await application.restart()
  page = application.page
  await exposeServices(page)
  // Where no font has it, the page shows its usual sign.
  await page.waitForFunction(() => window.services.entities.page.list().some(({ icon }) => icon === '🌷'))
  await shows('.outline-entry', ['Garden plan', 'Beds', 'Paths'])
})
