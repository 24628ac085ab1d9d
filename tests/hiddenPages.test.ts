import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { pressTogether } from './harness/pressTogether'
import { type Application, startApplication } from './harness/startApplication'

declare global {
  interface Window {
    /** The texts that were on the screen, by the titles of their pages. */
    texts: Map<string, WeakRef<Element>>
  }
}

let application: Application
let page: Page

beforeAll(async () => {
  const lines = Array.from({ length: 100 }, (_, line) => `Line ${line}`).join('\n\n')
  const code = `\`\`\`\n${'wide '.repeat(100)}\n\`\`\``
  const files = { 'Long.md': `- [ ] Call Ana\n\nSee [[Alps]]\n\n${code}\n\n${lines}`, 'Alps.md': 'a', 'Baltic.md': 'b' }
  application = await startApplication({ files: { ...files, 'Crete.md': 'c', 'Delos.md': 'd', 'Elba.md': 'e' } })
  page = application.page
  await openFirstVault(page)
  await exposeServices(page)
  await page.waitForFunction(() => window.services.entities.page.list().length >= 6)
  await page.evaluate(() => (window.texts = new Map()))
})
afterAll(() => application.remove())

/** Answers whether the page was still drawn from the last visit. */
function visit(title: string): Promise<boolean> {
  return page.evaluate(async title => {
    const { entities, tabs } = window.services
    const { id } = entities.page.list().find(known => known.title === title)!
    await tabs.openTab(tabs.createNewTabObject(id, 'document'), null, { openInNewTab: true, shouldActivate: true })
    const findText = () => document.title.startsWith(title) && document.querySelector('.ProseMirror')
    while (!findText()) await new Promise(requestAnimationFrame)
    const text = document.querySelector('.ProseMirror')!
    const isSame = window.texts.get(title)?.deref() === text
    window.texts.set(title, new WeakRef(text))
    return isSame
  }, title)
}

async function expectInMemory(...titles: string[]): Promise<void> {
  const client = await page.createCDPSession()
  await eventually(async () => {
    await client.send('HeapProfiler.collectGarbage')
    const kept = await page.evaluate(() => [...window.texts].flatMap(([title, text]) => (text.deref() ? title : [])))
    expect(kept.sort()).toEqual(titles)
  })
  await client.detach()
}

const textOf = () => page.$eval('.ProseMirror', ({ textContent }) => textContent)
const fileOf = (title: string) => readFile(join(application.folder, `${title}.md`), 'utf8')

test('a page comes back as it was left, and as others have changed it since', async () => {
  await visit('Long')
  await page.locator('.ProseMirror ::-p-text(Line 60)').click()
  await page.keyboard.type('mine ')
  const scroller = '#editor-wrapper'
  const place = await page.$eval(scroller, ({ scrollTop }) => scrollTop)
  expect(place).toBeGreaterThan(500)
  await page.$eval('.ProseMirror pre', code => (code.scrollLeft = 300))
  await visit('Baltic')
  expect(await visit('Long')).toBe(true)
  expect(await page.$eval(scroller, ({ scrollTop }) => scrollTop)).toBe(place)
  expect(await page.$eval('.ProseMirror pre', ({ scrollLeft }) => scrollLeft)).toBe(300)
  await eventually(() => page.$eval('.ProseMirror:focus', () => {}))
  await page.keyboard.type('again ')
  expect(await textOf()).toMatch(/mine again /)
  await pressTogether(page, 'Control', 'z')
  await pressTogether(page, 'Control', 'z')
  expect(await textOf()).not.toContain('mine')

  await visit('Baltic')
  await page.evaluate(async () => {
    const { page, task } = window.services.entities
    await task.updateTask({ id: task.list()[0]!.id, completed: true })
    await page.update({ id: page.list().find(({ title }) => title === 'Alps')!.id, title: 'Andes' })
  })
  await eventually(async () => expect(await fileOf('Long')).toMatch(/\[x\] Call Ana[^]*\[\[Andes\]\]/))
  await visit('Long')
  await page.waitForSelector('.ProseMirror .completed ::-p-text(Call Ana)')
  await page.waitForSelector('.ProseMirror ::-p-text(Andes)')
  await visit('Baltic')
  await writeFile(join(application.folder, 'Long.md'), 'All new')
  await page.waitForFunction(() =>
    window.services.entities.page.list().some(({ content }) => content?.includes('All new')),
  )
  await visit('Long')
  expect(await textOf()).toBe('All new')
})

test('the last three pages stay in memory, unless they are deleted or their vault is left', async () => {
  for (const title of ['Baltic', 'Crete', 'Delos', 'Elba', 'Andes']) await visit(title)
  // The browser itself holds the text in which somebody wrote last.
  await page.evaluate(() => window.texts.delete('Long'))
  await expectInMemory('Andes', 'Crete', 'Delos', 'Elba')
  await page.evaluate(async () => {
    const { page } = window.services.entities
    await page.deletePage(page.list().find(({ title }) => title === 'Delos')!.id)
  })
  await expectInMemory('Andes', 'Crete', 'Elba')
  await page.evaluate(() => window.services.entities.vault.createNewVault('Another'))
  await expectInMemory()
})
