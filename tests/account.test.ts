import { readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Browser, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { logIn, submitEmailForm } from './harness/logIn'
import { passIntegrationsStep } from './harness/passIntegrationsStep'
import { pastePicture } from './harness/pastePicture'
import { pressTogether } from './harness/pressTogether'
import { startApplication, type Application, type ApplicationOptions } from './harness/startApplication'
import { startBackend, type BackendProcess } from './harness/startBackend'
import { startWebBrowser } from './harness/startWebBrowser'

vi.setConfig({ testTimeout: 60_000 })
const ann = { email: 'ann@example.org', password: 'a long password' }

let backend: BackendProcess
let application: Application
let browser: Browser
let desktop: Page
let web: Page

beforeAll(async () => {
  ;[backend, browser] = await Promise.all([startBackend(), startWebBrowser()])
  // Until now there was no backend. The scripts that the browser has kept must reach it all the same.
  const options: ApplicationOptions = {}
  application = await startApplication(options)
  await application.page.waitForSelector('::-p-text(Get Started)')
  options.config = { baseUrl: backend.url }
  await application.restart()
  // Every later start finds the backend by itself.
  options.config = {}
  desktop = application.page
  web = await browser.newPage()
})
afterAll(() => Promise.all([application.remove(), browser.close(), backend.remove()]))

const click = (page: Page, text: string) => page.locator(`button::-p-text("${text}")`).click()
const sees = (page: Page, text: string) => page.waitForSelector(`::-p-text("${text}")`)
const showsImage = (page: Page, width = 77) =>
  page.waitForFunction(width => [...document.images].some(image => image.naturalWidth === width), {}, width)
/** What others write is in the file when they pause for long, or when this window loses the focus. */
async function fileHolds(text: string): Promise<void> {
  await exposeServices(desktop)
  const focus = (isWriting: boolean) =>
    desktop.evaluate(
      isWriting => window.services.workers.database.emit('database pace files', { isWriting }),
      isWriting,
    )
  await eventually(async () => {
    await focus(false)
    expect(await readFile(join(application.folder, 'Notes', 'Apollo.md'), 'utf8')).toContain(text)
  })
  await focus(true)
}
const newVisitor = async () => (await browser.createBrowserContext()).newPage()

/** How many sheets of paper a text needs with 300 more lines. */
async function countSheets(page: Page, text: string): Promise<number> {
  const lines = `<div id="lines">${'<p>Day</p>'.repeat(300)}</div>`
  await page.$eval(text, (element, lines) => element.insertAdjacentHTML('beforeend', lines), lines)
  const paper = Buffer.from(await page.pdf()).toString('latin1')
  await page.$eval('#lines', element => element.remove())
  return paper.match(/\/Type \/Page\b/g)!.length
}

test('somebody new registers on the way to a cloud vault', async () => {
  await desktop.waitForSelector('button:focus::-p-text(Get Started)')
  await desktop.keyboard.press('Enter')
  await click(desktop, 'New Vault')
  await desktop.locator('[aria-label="Vault Name"]').fill('Notes')
  await desktop.keyboard.press('Enter')
  await click(desktop, 'Continue')
  await click(desktop, 'Continue with Email')
  await click(desktop, 'Sign up.')
  await submitEmailForm(desktop, ann.email, ann.password)
  await sees(desktop, `Logged in as ${ann.email}`)
  await desktop.waitForSelector('[role="dialog"]', { hidden: true })
  await click(desktop, 'Continue')
  await passIntegrationsStep(desktop)
  await sees(desktop, 'Get Started with velnor')
})

test('a link with the tokens of a stranger signs nobody in', async () => {
  const { accessToken, refreshToken } = (await backend.register()).credentials
  await web.goto(`${backend.url}/auth/validate?access_token=${accessToken}&refresh_token=${refreshToken}&ticket=x`)
  await sees(web, 'Continue with Email')
  expect(web.url()).toBe(`${backend.url}/auth/login`)
})

test('a browser that signs in has the vault, and what is written on either side shows on the other', async () => {
  await logIn(web, { ...ann, password: 'wrong' })
  await sees(web, 'Invalid email or password.')
  // A password manager fills in the password, and the focus stays where it was asked.
  await web.locator('[placeholder="Password"]').fill(ann.password)
  await web.focus('[placeholder="Email"]')
  await web.keyboard.press('Enter')
  await sees(web, 'Get Started with velnor')

  await pressTogether(desktop, 'Control', 'n')
  await desktop.waitForFunction(() => document.activeElement?.closest('[contenteditable], textarea, input'))
  await desktop.keyboard.type('Apollo\nTo the moon')
  await web.locator('#sidebar ::-p-text(Apollo)').click()
  await web.locator('.ProseMirror ::-p-text(To the moon)').click()
  await web.keyboard.press('End')
  await web.keyboard.type(' and back')
  await sees(desktop, 'To the moon and back')
  await fileHolds('and back')

  await web.reload()
  await sees(web, 'To the moon and back')
})

test('so do an image, a task, a folder and a deletion', async () => {
  await web.locator('.ProseMirror ::-p-text(To the moon)').click()
  await web.keyboard.press('End')
  await web.keyboard.type('\n[ ] Pack oxygen')
  await sees(desktop, 'Pack oxygen')
  await fileHolds('- [ ] Pack oxygen')

  await web.keyboard.type('\n\n')
  await pastePicture(web)
  // It comes after its page, and is not said to be missing until then.
  const shown = await desktop.waitForSelector('.image-row :is(.missing, img)')
  expect(await shown!.evaluate(({ tagName }) => tagName)).toBe('IMG')
  await showsImage(desktop)
  await eventually(async () =>
    expect((await readdir(application.folder, { recursive: true })).join()).toMatch(/moon.*\.png/),
  )

  await exposeServices(desktop)
  const id = await desktop.evaluate(() => window.services.entities.folder.newFolder({ name: 'Missions' }))
  await sees(web, 'Missions')
  await desktop.evaluate(id => window.services.entities.folder.deleteFolder(id), id)
  await web.waitForSelector('::-p-text(Missions)', { hidden: true })
})

test('a link to the file of a page leads there in a browser too, also after the page was renamed there', async () => {
  for (const text of ['to Pisa', 'to Rome'])
    await desktop.evaluate(
      text => window.services.entities.page.create({ title: 'Trip', content: `<p>${text}</p>` }),
      text,
    )
  const index = join(application.folder, 'Notes', 'Index.md')
  await writeFile(index, '[second trip](Trip%201.md)')
  const follow = async (file: string) => {
    await web.locator('#sidebar ::-p-text(Index)').click()
    await web.locator(`.ProseMirror a[href="${file}"]`).click()
    await web.waitForSelector('.ProseMirror ::-p-text(to Rome)')
  }
  await follow('Trip%201.md')
  await web.locator('textarea').fill('Rome')
  await web.keyboard.press('Enter')
  await eventually(async () => expect(await readFile(index, 'utf8')).toContain('(Rome.md)'))
  await follow('Rome.md')
  await web.locator('#sidebar ::-p-text(Apollo)').click()
})

test('a published page is there for anybody, until it is unpublished', async () => {
  await desktop.locator('#sidebar ::-p-text(Apollo)').click({ button: 'right' })
  await click(desktop, 'Publish…')
  await desktop.locator('[role="dialog"] button::-p-text(Publish)').click()
  const address = await desktop
    .locator('[aria-label="Public address"]')
    .map(field => (field as HTMLInputElement).value)
    .wait()

  const visitor = await newVisitor()
  const shows = (text: string) =>
    eventually(async () => {
      await visitor.goto(address)
      await visitor.waitForSelector('h1')
      expect(await visitor.evaluate(() => document.body.innerText)).toContain(text)
    })
  await shows('To the moon and back')
  await showsImage(visitor)
  // Readers don't get the application.
  expect(await visitor.evaluate(() => document.scripts.length)).toBe(0)
  expect(await countSheets(visitor, 'main')).toBeGreaterThan(3)
  expect(await countSheets(web, '.page-column')).toBeGreaterThan(3)
  await click(desktop, 'Unpublish')
  await shows('Nothing is published here')
  await desktop.keyboard.press('Escape')
})

test('access tokens that stand in a published page end, and every window goes on with new ones', async () => {
  const secondTab = await web.browserContext().newPage()
  await secondTab.goto(`${backend.url}/`)
  const windows = [desktop, web, secondTab]
  await sees(secondTab, 'Apollo')
  for (const page of windows) await exposeServices(page)
  const readToken = (page: Page) => page.evaluate(() => window.services.cloudService.http.tokens.current())
  const spent = await Promise.all(windows.map(readToken))
  const answerTo = async (token: string | null) => (await backend.http(token).request('GET', '/api/v1/vaults')).status
  for (const token of spent) expect(await answerTo(token)).toBe(200)

  await backend.kill()
  await desktop.evaluate(async tokens => {
    const { config, entities } = window.services
    const root = `${config.baseUrl}/api/v1/${entities.vault.active!.id}/images`
    const pictures = tokens.map(token => `<img src="${root}/a?token=${token}">`)
    await entities.page.create({ title: 'Old', content: pictures.join(''), sharingUuid: crypto.randomUUID() })
  }, spent)
  await backend.start()
  await eventually(async () => expect(await Promise.all(spent.map(answerTo))).toEqual([401, 401, 401]))
  // The live sockets have to connect anew, too.
  await backend.kill()
  await backend.start()

  for (const [at, page] of windows.entries()) {
    await page.evaluate(title => void window.services.entities.page.create({ title }), `After ${at}`)
    for (const other of windows) await sees(other, `After ${at}`)
    const path = await page.evaluate(() => `/api/v1/${window.services.entities.vault.active!.id}/images/a`)
    const answer = await page.evaluate(path => window.services.cloudService.http.request('GET', path), path)
    expect(answer.status).toBe(404)
    expect(await page.$('[role="dialog"]')).toBeNull()
  }
  await secondTab.close()
})

test('a picture that another program changes is seen so on both sides at once', async () => {
  const changed = await web.evaluate(async () => {
    const canvas = new OffscreenCanvas(55, 40)
    canvas.getContext('2d')!.fillRect(0, 0, 55, 40)
    return [...new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer())]
  })
  await writeFile(join(application.folder, 'Notes', 'moon.png'), Buffer.from(changed))
  await Promise.all([desktop, web].map(page => showsImage(page, 55)))
})

test('after a reset every device asks for the new password, and keeps what was written', async () => {
  const visitor = await newVisitor()
  await visitor.goto(backend.url)
  await click(visitor, 'Continue with Email')
  await click(visitor, 'Forgot password?')
  await visitor.locator('[placeholder="Email"]').fill(ann.email)
  await click(visitor, 'Reset Password')
  await sees(visitor, 'An email has been sent')

  ann.password = 'another long password'
  await visitor.goto(await backend.mailedLink())
  await visitor.locator('[placeholder="New password"]').fill(ann.password)
  await visitor.locator('[placeholder="Repeat password"]').fill(ann.password)
  await click(visitor, 'Set Password')
  await sees(visitor, 'Password Changed')

  for (const page of [desktop, web]) {
    await page.waitForSelector('[role="dialog"]')
    // Who clicks beside the dialog finds it again.
    await page.mouse.click(5, 300)
    await page.waitForSelector('[role="dialog"]', { hidden: true })
    await page.locator('.header-sync-status button').click()
    await logIn(page, ann)
    await page.waitForSelector('[role="dialog"]', { hidden: true })
  }
  await desktop.locator('.ProseMirror ::-p-text(To the moon)').click()
  await desktop.keyboard.press('End')
  await desktop.keyboard.type(' again')
  await sees(web, 'and back again')
})

test('logging out warns of what is unsent, takes the vault away and leaves its files', async () => {
  await backend.kill()
  await desktop.keyboard.type(', offline')
  await desktop.locator('[aria-label="My account"]').click()
  await click(desktop, 'Log Out')
  await click(desktop, 'Log Out Anyway')
  await sees(desktop, 'Continue with Email')

  await application.restart()
  await sees(application.page, 'Continue with Email')
  expect(await readdir(join(application.folder, 'Notes'))).toContain('Apollo.md')
})

test('who signs in again and names the place of the folder finds each page in it, whatever it is called by now', async () => {
  await backend.start()
  await exposeServices(web)
  await web.evaluate(() => {
    const { page } = window.services.entities
    void page.update({ id: page.list().find(({ title }) => title === 'Apollo')!.id, title: 'Artemis' })
  })
  desktop = application.page
  await logIn(desktop, ann)
  await sees(desktop, 'Artemis')
  const notes = join(application.folder, 'Notes')
  const countPages = async () => (await readdir(notes, { recursive: true })).filter(name => name.endsWith('.md')).length
  const count = await countPages()

  await sees(desktop, `They were in ${notes}`)
  await click(desktop, 'Choose Folder')
  await desktop.locator('#local-sync').click()
  await eventually(async () => expect(await readFile(join(notes, 'Artemis.md'), 'utf8')).toContain('again, offline'))
  expect(await countPages()).toBe(count)
})

test('a version that is too old for its account says so, and shows the vault all the same', async () => {
  // A browser asks whether to leave while something is still being saved.
  web.on('dialog', dialog => void dialog.accept())
  await web.reload()
  await exposeServices(web)
  await web.evaluate(async () => {
    const { serviceRegistry } = window.services
    const user = (await serviceRegistry.invoke('database', 'database get user')) as { id: string }
    const entity = { id: user.id, compatibility: { minimal: '999.0.0' } }
    const payload = { entity, options: { create: false } }
    await serviceRegistry.invoke('cloudService', 'cloud save', { entity: 'user', payload })
  })
  await web.reload()
  await sees(web, 'too old to sync')
  await click(web, 'Continue without Sync')
  await sees(web, 'Artemis')
})
