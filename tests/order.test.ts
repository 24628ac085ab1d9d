import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { CDPSession, KeyInput, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Document } from '@/shared/records'
import { boxOf } from './harness/boxOf'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { openPage } from './harness/openPage'
import { type Application, startApplication } from './harness/startApplication'

let application: Application
let page: Page
let session: CDPSession

beforeAll(async () => {
  application = await startApplication({
    files: { 'Rome.md': 'one', 'Plan.md': 'two', 'Trips/Oslo.md': 'three', 'Old/Note.md': 'four' },
  })
  page = application.page
  await openFirstVault(page)
  await exposeServices(page)
  await page.waitForFunction(() => window.services.entities.page.list().length >= 4)
  session = await page.createCDPSession()
})
afterAll(() => application.remove())

const treeRow = (name: string) => `[role="tree"][aria-label="Pages"] [role="treeitem"][title="${name}"]`
const click = (selector: string) => page.locator(selector).click()

async function press(...strokes: string[]): Promise<void> {
  for (const stroke of strokes) {
    const keys = stroke.split('+') as KeyInput[]
    for (const key of keys) await page.keyboard.down(key)
    for (const key of keys.toReversed()) await page.keyboard.up(key)
  }
}

const pageOf = (title: string) =>
  page.evaluate(name => window.services.entities.page.list().find(({ title }) => title === name) ?? null, title)
const change = (title: string, fields: Partial<Document>) =>
  page.evaluate(
    async (name, fields) => {
      const { id } = window.services.entities.page.list().find(({ title }) => title === name)!
      await window.services.entities.page.update({ id, ...fields })
    },
    title,
    fields,
  )
const folderId = (name: string) =>
  page.evaluate(name => window.services.entities.folder.list().find(folder => folder.name === name)?.id, name)

async function centreOf(selector: string): Promise<{ x: number; y: number }> {
  const { x, y, width, height } = await boxOf(page, selector)
  return { x: x + width / 2, y: y + height / 2 }
}

async function dropOn(selector: string, data: object): Promise<void> {
  const place = { ...(await centreOf(selector)), data: { items: [], dragOperationsMask: 1, ...data } }
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await session.send('Input.dispatchDragEvent', { type, ...place })
  }
}

test('undo brings back what was made a page, which stays with its tasks', async () => {
  await openPage(page, 'Plan')
  await click('.ProseMirror')
  await press('Control+a')
  await page.keyboard.type('[] buy milk\nbread')
  const listTasks = () =>
    page.evaluate(() =>
      window.services.entities.page.list().flatMap(({ title, content }) => {
        return [...content!.matchAll(/taskItemContent" id="([^"]+)"/g)].map(([, id]) => [title, id])
      }),
    )
  await eventually(async () => expect(await listTasks()).toHaveLength(2))

  await press('Control+a', 'Alt+d')
  await eventually(async () => expect((await listTasks()).map(([title]) => title)).toEqual(['buy milk', 'buy milk']))
  await press('Control+z')
  await eventually(async () => expect(await listTasks()).toHaveLength(4))
  expect(new Set((await listTasks()).map(([, id]) => id)).size).toBe(4)
  await press('Control+y')
  await eventually(async () => expect((await listTasks()).map(([title]) => title)).toEqual(['buy milk', 'buy milk']))
  await click('.ProseMirror .inline-document-link')
  await page.waitForSelector('.ProseMirror ::-p-text(bread)')
})

test('a page that is dragged out of its list lands in a folder, or stays as it is', async () => {
  await change('Rome', { pageStatus: 'todo' })
  await change('Plan', { pageStatus: 'in progress' })
  await click('nav ::-p-text(Active)')
  const drag = async (to: { x: number; y: number }) => {
    const from = await centreOf('.page-list [title="Rome"]')
    await page.mouse.move(from.x, from.y)
    await page.mouse.down()
    await page.mouse.move(to.x, to.y, { steps: 8 })
    await page.mouse.up()
  }
  const list = await centreOf('.page-list [title="Plan"]')
  await drag({ x: (await centreOf(treeRow('Trips'))).x, y: list.y })
  expect(await pageOf('Rome')).toMatchObject({ pageStatus: 'todo' })
  await drag(await centreOf(treeRow('Trips')))
  const trips = await folderId('Trips')
  await eventually(async () => expect(await pageOf('Rome')).toMatchObject({ projectId: trips, pageStatus: 'todo' }))
})

test('what is dropped lands where it is dropped: text in a title, a file in a folder', async () => {
  await openPage(page, 'Oslo')
  await dropOn('[aria-label="Title"]', { items: [{ mimeType: 'text/plain', data: 'fjord' }] })
  await eventually(async () =>
    expect(await page.$eval('[aria-label="Title"]', field => (field as HTMLTextAreaElement).value)).toMatch(/fjord/),
  )

  const file = join(application.profile, 'Dropped.md')
  await writeFile(file, 'from outside')
  await dropOn(treeRow('Trips'), { files: [file] })
  const trips = await folderId('Trips')
  await eventually(async () => expect(await pageOf('Dropped')).toMatchObject({ projectId: trips }))
  expect((await pageOf('Dropped'))!.order).toBeGreaterThan((await pageOf('Oslo'))!.order!)
})

test('archived templates are in the archive, and a folder that holds them says so before it goes', async () => {
  await change('Note', { template: true, archived: true })
  await click('nav ::-p-text(Archive)')
  await page.waitForSelector('.page-list [title="Note"]')
  await page.evaluate(
    id => {
      const { tabs } = window.services
      return tabs.openTab(tabs.createNewTabObject(id!, 'project'))
    },
    await folderId('Old'),
  )
  await openPage(page, 'Plan')

  await page.evaluate(id => void window.services.entities.folder.deleteFolder(id!), await folderId('Old'))
  await page.waitForSelector('::-p-text(The archived page inside will be deleted as well.)')
  await click('::-p-text(Delete folder)')
  await eventually(async () => expect(await folderId('Old')).toBeUndefined())
  await page.evaluate(() => window.services.tabs.historyBackward())
  await page.waitForFunction(() => document.title.startsWith('New Tab'))
  expect(await page.$('::-p-text(Add Page)')).toBeNull()
})

test('pages are pinned at the end, and open in sight', async () => {
  for (const title of ['Rome', 'Plan', 'Dropped']) {
    await page.evaluate(name => {
      const { entities, utils } = window.services
      return utils.page.pinPage(entities.page.list().find(({ title }) => title === name)!)
    }, title)
    if (title === 'Plan') await change('Rome', { pinned: false, pinOrder: null })
  }
  await eventually(async () => {
    const rows = await page.$$eval('[role="tree"][aria-label="Pinned"] [role="treeitem"]', all =>
      all.map(row => row.textContent.trim()),
    )
    expect(rows).toEqual(['Plan', 'Dropped'])
  })

  for (const title of ['Rome', 'Plan', 'Dropped', 'Rome', 'Plan']) {
    await page.evaluate(name => {
      const { entities, tabs } = window.services
      const { id } = entities.page.list().find(({ title }) => title === name)!
      return tabs.splitRight(tabs.createNewTabObject(id, 'document'))
    }, title)
  }
  await page.$eval('.tabs-content', area => (area.scrollLeft = 0))
  await openPage(page, 'Rome')
  await eventually(async () => {
    const isInSight = await page.$eval('.tab-group.active', group => {
      const { left, right } = group.getBoundingClientRect()
      const area = group.parentElement!.getBoundingClientRect()
      return left >= area.left - 1 && right <= area.right + 1
    })
    expect(isInSight).toBe(true)
  })
})
