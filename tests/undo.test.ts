import { appendFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { KeyInput, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { openPage } from './harness/openPage'
import { type Application, startApplication } from './harness/startApplication'

let application: Application
let page: Page

beforeAll(async () => {
  application = await startApplication({ files: { 'Plan.md': '', 'Other.md': 'other' } })
  page = application.page
  await openFirstVault(page)
  await exposeServices(page)
})
afterAll(() => application.remove())

async function press(...strokes: string[]): Promise<void> {
  for (const stroke of strokes) {
    const keys = stroke.split('+') as KeyInput[]
    for (const key of keys) await page.keyboard.down(key)
    for (const key of keys.toReversed()) await page.keyboard.up(key)
  }
}

const holds = (text: string) =>
  eventually(async () => expect(await page.$eval('.ProseMirror', ({ textContent }) => textContent)).toBe(text))

test('a page that is replaced by one letter and left comes back with undo, beside what others wrote', async () => {
  await openPage(page, 'Plan')
  await page.locator('.ProseMirror').click()
  for (const word of ['one', 'two', 'three', 'four', 'five', 'six']) await page.keyboard.type(`Line ${word}\n`)
  await press('Control+a')
  await page.keyboard.type('x')
  await holds('x')

  await openPage(page, 'Other')
  await holds('other')
  await appendFile(join(application.folder, 'Plan.md'), '\n\nfrom elsewhere\n')
  await page.waitForFunction(() =>
    window.services.entities.page.list().some(({ content }) => content?.includes('from elsewhere')),
  )
  await openPage(page, 'Plan')
  await holds('xfrom elsewhere')
  await page.locator('.ProseMirror').click()
  await press('Control+z')
  await holds('Line oneLine twoLine threeLine fourLine fiveLine sixfrom elsewhere')
  await press('Control+y')
  await holds('xfrom elsewhere')

  const versions = await page.evaluate(async () => {
    const { page, version } = window.services.entities
    const kept = await version.getVersions(page.list().find(({ title }) => title === 'Plan')!.id)
    return kept.map(({ content }) => content.content)
  })
  expect(versions.filter(content => content.includes('Line six')).length).toBeGreaterThan(0)
})

test('a day that was left comes back with undo, and so does a page that is shown in another group', async () => {
  await page.locator('nav ::-p-text(My Day)').click()
  await page.locator('.ProseMirror').click()
  await page.keyboard.type('today')
  await page.locator('[name=myDayNextTrigger]').click()
  await holds('')
  await page.locator('[name=myDayPrevTrigger]').click()
  await holds('today')
  await page.locator('.ProseMirror').click()
  await press('Control+z')
  await holds('')

  await openPage(page, 'Other')
  await page.locator('.ProseMirror').click()
  await press('Control+End')
  await page.keyboard.type(' words')
  await page.evaluate(async () => {
    const { tabs } = window.services
    await tabs.splitRight(tabs.createNewTabObject(tabs.activeTab()!.entityId, 'document'))
  })
  await page.locator('.tab-group.active .ProseMirror').click()
  await press('Control+z')
  await eventually(async () =>
    expect(await page.$$eval('.ProseMirror', all => all.map(({ textContent }) => textContent))).toEqual([
      'other',
      'other',
    ]),
  )
})
