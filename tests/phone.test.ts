import { addDays, format } from 'date-fns'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Editor } from '@tiptap/core'
import type { Browser } from 'puppeteer-core'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { toDayKey } from '@/shared/dates'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { logIn } from './harness/logIn'
import { pastePicture } from './harness/pastePicture'
import { Phone } from './harness/Phone'
import { startApplication, type Application } from './harness/startApplication'
import { startBackend, type BackendProcess } from './harness/startBackend'
import { startWebBrowser } from './harness/startWebBrowser'

vi.setConfig({ testTimeout: 120_000 })
const ann = { email: 'ann@example.org', password: 'a long password' }

let backend: BackendProcess
let browser: Browser
let desktop: Application
let phone: Phone

beforeAll(async () => {
  ;[backend, browser] = await Promise.all([startBackend({ VELNOR_ALLOW_PRIVATE_ADDRESSES: 'true' }), startWebBrowser()])
})
afterAll(() => Promise.all([desktop?.remove(), browser.close(), backend.remove()]))

const type = (text: string) => phone.page.keyboard.type(text)
const inEditor = () => phone.page.waitForSelector('.ProseMirror-focused')
const noSheet = () => phone.page.waitForSelector('.pane-sheet', { hidden: true })
const onDesktop = (title: string) =>
  desktop.page.evaluate(wanted => window.services.entities.page.list().find(page => page.title === wanted), title)

async function submitEmailForm(button: string): Promise<void> {
  await phone.page.tap('[placeholder="Email"]')
  // A phone's keyboard completes the address, and sets a blank behind it.
  await type(`${ann.email} `)
  await phone.page.tap('[placeholder="Password"]')
  await type(ann.password)
  await phone.tap(button)
}

test('somebody new signs up on an iPhone, above its keyboard, and finds a first day at once', async () => {
  phone = await Phone.open(browser, 'ios', backend.url)
  await phone.tapAll('Continue with Email', "Don't have an account?")
  await phone.showKeyboard()
  await submitEmailForm('Sign Up')
  await phone.tap('Vault Name')
  await type('Notes')
  // All that a first page needs has come by now.
  const goOn = backend.fallSilent()
  await phone.tap('Create Vault')
  await phone.hideKeyboard()
  await phone.page.waitForSelector('.ProseMirror li')
  goOn()

  desktop = await startApplication({ config: { baseUrl: backend.url } })
  await logIn(desktop.page, ann)
  await exposeServices(desktop.page)
  expect(await desktop.page.evaluate(() => navigator.serviceWorker.getRegistrations())).toEqual([])
})

test('a page with a dated task and a table is written by touch', async () => {
  await phone.tapAll('Add', 'New Page')
  await phone.page.waitForSelector('textarea:focus')
  await phone.showKeyboard()
  await type('Apollo\n')
  await inEditor()
  await type('Landing plans\n')
  await phone.tap('Insert')
  await phone.tap('Table')
  await phone.page.waitForSelector('.ProseMirror-focused td')
  await type('Eagle')
  await phone.tapAll('Table', 'Insert Row Below')
  await phone.page.evaluate(() => history.back())
  await phone.page.waitForSelector('.dropdown-popover', { hidden: true })
  await phone.page.tap('#editor-wrapper .footer')
  await phone.tap('Task')
  await type('Pack the flag')
  await phone.tap('Set date')
  await phone.hideKeyboard()
  await phone.tapAll('Today', 'Add Time', 'Time')
  await phone.tapAll('Done', 'Repeats', 'Every day')
  await phone.page.tap('.destroy-button')
  await noSheet()

  await eventually(async () =>
    expect((await onDesktop('Apollo'))?.content).toMatch(/<table[^]*Eagle[^]*start=[^]*Pack the flag/),
  )
})

test('My Day has a repeating task ticked for the day and leads to its page, and the back button closes only the sheet', async () => {
  await phone.tap('My Day')
  await phone.tap('Open Timeline')
  await phone.page.locator('.pane-sheet .tick-box').click()
  const tickedTasks = () =>
    window.services.entities.page.list().flatMap(({ properties }) => properties?.recurringExceptions?.completed ?? [])
  await eventually(async () => expect(await desktop.page.evaluate(tickedTasks)).toHaveLength(1))
  await phone.page.evaluate(() => history.back())
  await noSheet()
  await eventually(() => expect(new URL(phone.page.url()).pathname).toBe('/mobile'))
  await phone.page.waitForSelector('.today-timeline .completed')

  await phone.tap('Open Timeline')
  await phone.page.locator('.pane-sheet .review-text').click()
  await phone.page.waitForSelector('.ProseMirror-focused ::-p-text(Pack the flag)')
  await phone.tap('Done')
})

test('the page is found by its text, moved, shared and archived', async () => {
  await phone.tapAll('Add', 'New Folder', 'Folder name')
  await type('Missions')
  await phone.tap('Done')
  await phone.sees('This folder is empty')
  await phone.tap('Pages')
  await phone.tapAll('Search', 'Search velnor')
  await type('landing')
  await phone.tapAll('Apollo', 'Folder')
  await phone.tap('Missions')
  await noSheet()
  await phone.tapAll('Pages', 'Missions')
  await phone.tap('Apollo', { hold: true })
  await phone.tapAll('Share Link', 'Publish')
  await phone.sees('• Public')
  await noSheet()
  await phone.tap('Apollo', { hold: true })
  await phone.turn()
  await phone.swipeUp('Duplicate', 150)
  await phone.tap('Archive')
  await phone.sees('Its public address ends for good.')
  await phone.turn()
  await phone.sees('This folder is empty')

  // What is archived is published no longer.
  const changed = { archived: true, sharingUuid: null, projectId: expect.any(String) as string }
  await eventually(async () => expect(await onDesktop('Apollo')).toMatchObject(changed))
})

test('on Android a setting is changed, and what the desktop writes arrives, and is found again where it was left', async () => {
  phone = await Phone.open(browser, 'android', backend.url)
  await phone.page.emulateMediaFeatures([{ name: 'prefers-color-scheme', value: 'light' }])
  await phone.tap('Continue with Email')
  await submitEmailForm('Log In')
  await phone.tapAll('Pages', 'Vaults')
  await phone.tap('Settings')
  await phone.tapAll('Preferences', 'Time Format')
  await phone.tap('24 Hour')
  await noSheet()
  await phone.sees('24 Hour')
  await desktop.page.evaluate(() => window.services.utils.navigation.openSettings('preferences'))
  await desktop.page.waitForSelector('::-p-text(24 Hour)')

  await desktop.page.evaluate(() =>
    window.services.entities.page.create({ title: 'Gemini', content: '<p>Two seats</p>'.repeat(40) }),
  )
  await phone.tapAll('Pages', 'All Notes')
  await phone.tap('Gemini')
  await phone.sees('Two seats')
  await phone.page.$eval('#editor-wrapper', scroller => scroller.scrollTo(0, 300))
  const expectPlace = () =>
    eventually(async () => expect(await phone.page.$eval('#editor-wrapper', ({ scrollTop }) => scrollTop)).toBe(300))
  await phone.tapAll('Back', 'Gemini')
  await phone.sees('Two seats')
  await expectPlace()
  await phone.page.reload()
  await expectPlace()
})

test('on Android links lead to their heading, tasks to their line, and a search to its words', async () => {
  await desktop.page.evaluate(
    async (task, dailyDoc) => {
      const { page } = window.services.entities
      const lines = '<p>and so on</p>'.repeat(60)
      const content = `<p><a href="#next-steps">Further down</a></p>${lines}<h2>Next steps</h2>${lines}${task}`
      const other = task.replace('dock', 'splash').replace(' start', ' id="splash" start')
      await page.create({ title: '', dailyDoc, content: `${lines}${other}<p>Divers wait</p>` })
      const { id } = await page.create({ title: 'Saturn', content })
      const link = `<inline-document-link id="${id}" title="Saturn" oc="Saturn#Next steps"></inline-document-link>`
      await page.create({ title: 'Rockets', content: `<p>${link}</p>` })
    },
    datedTask.replace('two', 'dock'),
    toDayKey(addDays(new Date(), 7)),
  )
  const expectHeading = () =>
    eventually(async () => {
      const heading = await phone.page.$eval('.ProseMirror h2', heading => heading.getBoundingClientRect().top)
      expect(heading).toBeGreaterThan(0)
      expect(heading).toBeLessThan(200)
      expect(await phone.page.$('.ProseMirror-focused')).toBeNull()
    })
  await phone.tapAll('Back', 'Rockets')
  await phone.page.locator('.ProseMirror .inline-document-link').click()
  await expectHeading()
  await phone.page.$eval('#editor-wrapper', scroller => scroller.scrollTo(0, 0))
  await phone.page.tap('.ProseMirror a')
  await expectHeading()

  await phone.tap('Back')
  await phone.page.waitForSelector('.ProseMirror .inline-document-link')
  await exposeServices(phone.page)
  const expectSeen = (selector: string) =>
    eventually(async () => {
      const top = await phone.page.$eval(selector, line => line.getBoundingClientRect().top)
      expect(top).toBeGreaterThan(0)
      expect(top).toBeLessThan(800)
    })
  for (const text of ['dock', 'splash']) {
    await phone.page.evaluate(async wanted => {
      const { task } = window.services.entities
      await task.showInContext(task.list().find(({ text }) => text === wanted)!)
    }, text)
    await expectSeen(`.ProseMirror-focused ::-p-text(${text})`)
    await phone.tap('Done')
  }
  await phone.page.$eval('#editor-wrapper', scroller => scroller.scrollTo(0, 0))
  await phone.tapAll('Pages', 'Search', 'Search velnor')
  await type('divers')
  await phone.page.locator('.pane-sheet section button').click()
  await expectSeen('.ProseMirror .search-result-selected')

  await phone.tapAll('Pages', 'All Notes', 'Gemini')
  await phone.sees('Two seats')
})

test('on Android Enter in the middle of a task makes two of it', async () => {
  await phone.page.tap('.ProseMirror')
  await inEditor()
  const texts = await phone.page.$eval('.ProseMirror', element => {
    const { editor } = element as unknown as { editor: Editor }
    const task = '<ul><li><div data-type="taskItemContent">open door</div></li></ul>'
    editor.commands.insertContentAt(editor.state.doc.content.size, task)
    editor.state.doc.descendants(
      ({ text }, position) => void (text === 'open door' && editor.commands.focus(position + 5)),
    )
    return editor.getText()
  })
  expect(texts).toContain('open door')
  await phone.page.keyboard.press('Enter')
  await type('the ')
  const tasks = () => phone.page.$$eval('.ProseMirror .task-text', lines => lines.map(line => line.textContent.trim()))
  await eventually(async () => expect(await tasks()).toEqual(['open', 'the door']))
  await phone.tap('Done')
})

const datedTask = `<ul><li><div data-type="taskItemContent" start="date:${Date.now()}">two</div></li></ul>`

/** The page gets this content, and the caret stands before the word "two". */
const write = (html: string) =>
  phone.page.$eval(
    '.ProseMirror',
    (element, content) => {
      const { editor } = element as unknown as { editor: Editor }
      editor.commands.setContent(content)
      editor.state.doc.descendants(
        ({ text }, position) => void (text === 'two' && editor.commands.setTextSelection(position)),
      )
      editor.view.focus()
    },
    html,
  )

/** What the editor knows, and what it shows. */
const read = () =>
  phone.page.$eval('.ProseMirror', element => {
    const { editor } = element as unknown as { editor: Editor }
    return `${editor.state.doc}, shown as ${element.textContent}`
  })

/** Most keyboards of Android send no key that is known, and the browser deletes. */
const deleteBackward = () =>
  phone.session.send('Input.dispatchKeyEvent', {
    type: 'rawKeyDown',
    windowsVirtualKeyCode: 229,
    commands: ['deleteBackward'],
  })

test('on Android a held Backspace does between lines what the key does', async () => {
  await phone.tapAll('Pages', 'Add', 'New Page')
  await phone.page.waitForSelector('textarea:focus')
  await type('Backspace\n')
  await inEditor()
  for (const html of [
    '<table><tr><td>one</td></tr></table><p>two</p>',
    '<p>one</p><h2>two</h2>',
    `<p>one</p>${datedTask}`,
    `<table><tr><td>one</td></tr></table>${datedTask}`,
  ]) {
    await write(html)
    await phone.page.keyboard.press('Backspace')
    await phone.page.keyboard.press('Backspace')
    const wanted = await read()
    await write(html)
    // On a slow phone the second comes before the first is done.
    await Promise.all([deleteBackward(), deleteBackward()])
    await eventually(async () => expect(await read()).toBe(wanted))
  }
})

test('on Android Backspace below a picture selects it, and a composed word goes below', async () => {
  await write('<img src="/none.png"><pre><code>two</code></pre>')
  await deleteBackward()
  const isSelected = () =>
    phone.page.$eval('.ProseMirror', element => (element as unknown as { editor: Editor }).editor.isActive('image'))
  await eventually(async () => expect(await isSelected()).toBe(true))
  for (const text of ['w', 'wo'])
    await phone.session.send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    })
  await eventually(async () => expect(await read()).toContain('doc(image, paragraph("wo"), codeBlock("two")'))
})

test("a tap on a task's date opens its sheet without the keyboard", async () => {
  await write(datedTask)
  await phone.tap('Done')
  await phone.page.tap('.ProseMirror .has-date button')
  await phone.sees('Tomorrow')
  await type('lost')
  expect(await read()).not.toContain('lost')
  await phone.page.evaluate(() => history.back())
  await noSheet()
})

test('a sheet with a field stays in sight above the keyboard of Android, which still makes room after that', async () => {
  await phone.tapAll('Pages', 'Search')
  await phone.showKeyboard()
  await phone.tap('Search velnor')
  await type('two seats')
  await phone.tap('Gemini')
  await phone.sees('Two seats')
  await phone.hideKeyboard()
  expect(await phone.page.$eval('meta[name="viewport"]', ({ content }) => content)).toContain('resizes-content')
})

test('a link that starts the application opens its page, and no empty twin', async () => {
  await phone.page.reload()
  await phone.sees('Two seats')
})

test('the writing ends when the desktop archives the page', async () => {
  await phone.page.tap('.ProseMirror')
  await inEditor()
  await phone.sees('Done')
  await desktop.page.evaluate(() => {
    const { page } = window.services.entities
    return page.update({ id: page.list().find(({ title }) => title === 'Gemini')!.id, archived: true })
  })
  await phone.sees('Restore')
  await phone.page.waitForSelector('::-p-text(Done)', { hidden: true })
})

test('a page that could not come back is deleted only after a question', async () => {
  await phone.tapAll('More', 'Delete')
  await phone.sees('Are you sure you want to delete Gemini?')
  expect(await onDesktop('Gemini')).toBeDefined()
  await phone.tap('Delete')
  await eventually(async () => expect(await onDesktop('Gemini')).toBeUndefined())
})

test('a calendar is added by its address, and an event in My Day gets its notes', async () => {
  const day = format(new Date(), 'yyyyMMdd')
  const lines = [
    'BEGIN:VCALENDAR',
    'BEGIN:VEVENT',
    'UID:1',
    `DTSTART:${day}T120000`,
    'SUMMARY:Splashdown',
    'END:VEVENT',
  ]
  const feed = createServer((_request, response) => response.end([...lines, 'END:VCALENDAR'].join('\r\n')))
  await new Promise<void>(resolve => feed.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void feed.close())

  await phone.tapAll('Pages', 'Vaults')
  await phone.tap('Settings')
  await phone.tapAll('Calendars', 'Add Calendar', 'Add Calendar from URL', 'Address of the calendar')
  await type(`http://127.0.0.1:${(feed.address() as AddressInfo).port}`)
  await phone.tapAll('Add', 'My Day')
  await phone.sees('Splashdown')
  await phone.tap('Open Timeline')
  await phone.page.locator('.pane-sheet ::-p-text(Splashdown)').click()
  await phone.tap('Add Meeting Notes')
  await phone.sees('#meeting-notes')
})

test('without the backend it starts, shows the pictures, and keeps a page from its first letters, but none that was left empty', async () => {
  await noSheet()
  await phone.page.tap('.ProseMirror')
  await inEditor()
  // Its bytes leave the database once they are sent, and the browser has loaded them.
  const isLoaded = phone.page.waitForResponse(
    answer => answer.request().method() === 'GET' && /\/images\/.*dataStamp/.test(answer.url()),
  )
  await pastePicture(phone.page)
  await isLoaded
  await phone.page.waitForFunction(async () => Boolean(await caches.match('/')), { polling: 200, timeout: 60_000 })
  await backend.kill()
  await phone.page.reload()
  await phone.page.waitForFunction(() => [...document.images].some(({ naturalWidth }) => naturalWidth === 77))
  await phone.tapAll('Add', 'New Page', 'Back', 'Add', 'New Page')
  await phone.page.waitForSelector('textarea:focus')
  await type('Mercury\n')
  await inEditor()
  await type('One seat')
  await phone.page.evaluate(() => history.back())
  await phone.tapAll('Pages', 'All Notes')
  await phone.sees('Mercury')
  expect(await phone.page.$('::-p-text(Untitled)')).toBeNull()

  await backend.start()
  await vi.waitFor(async () => expect((await onDesktop('Mercury'))?.content).toContain('One seat'), 40_000)
})

test('the kept application gives way to a server that sends the phone elsewhere', async () => {
  await backend.kill()
  const moved = createServer(({ url }, response) =>
    url === '/elsewhere' ? response.end('Moved here') : response.writeHead(302, { location: '/elsewhere' }).end(),
  ).listen(Number(new URL(backend.url).port), '127.0.0.1')
  onTestFinished(() => void moved.close())
  await phone.page.reload()
  await phone.sees('Moved here')
})
