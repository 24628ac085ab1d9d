import { appendFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { expect, onTestFailed, onTestFinished, test } from 'vitest'
import type { ViewOptions } from '@/shared/records'
import { boxOf } from './harness/boxOf'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { startApplication } from './harness/startApplication'

/** `VELNOR_WALK_STEPS=200` for the long walk, and another `VELNOR_WALK_SEED` for another one. */
const steps = Number(process.env['VELNOR_WALK_STEPS'] ?? 12)
const seed = Number(process.env['VELNOR_WALK_SEED'] ?? 1)

const sections = ['todo', 'in progress', 'done'] as const

/** The titles in each section, from the top down. A row can have its place on the screen before its place in the page. */
const shownIn = (page: Page) =>
  page.$$eval('.tab-group.active [role="row"]', rows => {
    const placed = rows.map(row => ({ row, y: row.getBoundingClientRect().y })).sort((a, b) => a.y - b.y)
    const found: string[][] = [[]]
    for (const { row } of placed) {
      const title = row.querySelector('.page-row')?.getAttribute('title')
      if (title) found.at(-1)!.push(title)
      if (row.id.endsWith('-adder')) found.push([])
    }
    return found.slice(0, -1)
  })

test(
  `an order that is made by hand stays on a walk of ${steps} steps`,
  { timeout: 90_000 + steps * 3000 },
  async () => {
    const application = await startApplication({ files: { 'My notes.md': 'notes' } })
    onTestFinished(() => application.remove())
    let { page } = application
    await openFirstVault(page)
    await exposeServices(page)

    let state = seed
    const chance = (below: number) => (state = (state * 48271) % 2147483647) % below
    const sample = <Item>(items: readonly Item[]) => items[chance(items.length)]!
    const log: string[] = []
    onTestFailed(() => console.log(log.join('\n')))
    /** What the list has to show. */
    let wanted: string[][] = [[], [], []]
    const add = (title: string, section: number) => {
      wanted[section]!.push(title)
      return page.evaluate(
        async (title, pageStatus) => {
          await window.services.entities.page.create({
            title,
            pageStatus: pageStatus,
            content: '<p></p>',
          })
        },
        title,
        sections[section]!,
      )
    }
    const isShown = () => eventually(async () => expect(await shownIn(page)).toEqual(wanted))
    const openActive = () => page.locator('nav ::-p-text(Active)').click()
    const rowOf = (title: string) => `.tab-group.active .page-row[title="${title}"]`

    async function drag(title: string, section: number, index: number): Promise<void> {
      const others = wanted.map(titles => titles.filter(each => each !== title))
      const next = others[section]![index]
      const from = await boxOf(page, rowOf(title))
      const adder = `.tab-group.active [role="row"][id$="-${sections[section]}-adder"]`
      const to = await boxOf(page, next ? rowOf(next) : adder)
      await page.mouse.move(from.x + 200, from.y + from.height / 2)
      await page.mouse.down()
      await page.mouse.move(to.x + 200, to.y + 4, { steps: 6 })
      await page.mouse.up()
      log.push(`${title} to ${sections[section]} before ${next ?? 'the end'}`)
      wanted = others.map((titles, at) => (at === section ? titles.toSpliced(index, 0, title) : titles))
    }

    /** Where the page then lies among the others, its former place decides. The others stay as they are. */
    async function changeStatus(title: string, section: number): Promise<void> {
      log.push(`${title} is ${sections[section]}`)
      await page.locator(`${rowOf(title)} .status button`).click()
      const name = ['Todo', 'In Progress', 'Done'][section]!
      await page.locator(`[role="option"] ::-p-text(${name})`).click()
      const others = wanted.map(titles => titles.filter(each => each !== title))
      await eventually(async () => {
        const shown = await shownIn(page)
        expect(shown[section]).toContain(title)
        expect(shown.map(titles => titles.filter(each => each !== title))).toEqual(others)
        wanted = shown
      })
    }

    for (const title of 'ABCDEF') await add(title, 0)
    await openActive()
    await isShown()
    await drag('C', 0, 0)
    await isShown()
    await drag('B', 0, 5)
    await isShown()

    async function restart(): Promise<void> {
      log.push('restart')
      await application.restart()
      page = application.page
      await exposeServices(page)
    }

    for (let step = 0; step < steps; step++) {
      if (step === steps >> 1) await restart()
      const title = sample(wanted.flat())
      const section = chance(3)
      const kind = chance(10)
      if (kind < 6) {
        const others = wanted[section]!.filter(each => each !== title)
        await drag(title, section, chance(others.length + 1))
      } else if (kind < 8) {
        if (!wanted[section]!.includes(title)) await changeStatus(title, section)
      } else if (wanted.flat().length < 9) {
        log.push(`new in ${sections[section]}`)
        await add(`N${String(step).padStart(3, '0')}`, section)
      } else {
        log.push(`another program writes in ${title}`)
        await appendFile(join(application.folder, `${title}.md`), '\nmore\n')
      }
      await isShown()
    }

    const showAs = (options: ViewOptions) =>
      page.evaluate(async options => {
        const { tabs, utils } = window.services
        await utils.pageList.updateViewOptions('view', tabs.activeTab()!.entityId, options, [])
      }, options)
    // This makes a view of one's own out of the built-in one.
    await showAs({ showTasks: true })
    await page.waitForSelector('nav ::-p-text(Active 2)')
    await isShown()

    const byHand = wanted
    await showAs({ sortBy: 'title', sortDirection: 'asc' })
    wanted = wanted.map(titles => titles.toSorted())
    await isShown()
    const full = wanted.findIndex(titles => titles.length > 1)
    if (full >= 0) {
      const sorted = wanted
      await drag(wanted[full]![0]!, full, wanted[full]!.length - 1)
      wanted = sorted
      await isShown()
    }
    await showAs({ sortBy: 'manual' })
    wanted = byHand
    await isShown()

    await application.restart()
    page = application.page
    for (const name of ['Active 2', 'Active']) {
      await page.locator(`nav ::-p-text(${name})`).click()
      await isShown()
    }
  },
)

test('a page that is dragged while a filter hides others is the only one that moves', async () => {
  const application = await startApplication({ files: { 'My notes.md': 'notes' } })
  onTestFinished(() => application.remove())
  const { page } = application
  await openFirstVault(page)
  await exposeServices(page)
  const showWithout = (...hidden: string[]) =>
    page.evaluate(async hidden => {
      const { tabs } = window.services
      const filterDefinition = hidden.map(value => ({ property: 'title', operation: 'neq', value }))
      await tabs.openTab(tabs.createNewTabObject('active', 'view', { filterDefinition }))
    }, hidden)
  const isShown = (titles: string) => eventually(async () => expect((await shownIn(page))[0]?.join('')).toBe(titles))

  for (const title of 'ABCDEF')
    await page.evaluate(
      title => window.services.entities.page.create({ title, pageStatus: 'todo', content: '<p></p>' }),
      title,
    )
  await showWithout('B', 'D', 'F')
  await isShown('ACE')
  const from = await boxOf(page, '.tab-group.active .page-row[title="A"]')
  const to = await boxOf(page, '.tab-group.active [role="row"][id$="-todo-adder"]')
  await page.mouse.move(from.x + 200, from.y + from.height / 2)
  await page.mouse.down()
  await page.mouse.move(to.x + 200, to.y + 4, { steps: 6 })
  await page.mouse.up()
  await isShown('CEA')
  await showWithout()
  await isShown('BCDEAF')
})
