import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { subDays } from 'date-fns'
import type { KeyInput, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { dailyDocTitleFromDate, toDayKey } from '@/shared/dates'
import { boxOf } from './harness/boxOf'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { openPage } from './harness/openPage'
import { pressTogether } from './harness/pressTogether'
import { type Application, startApplication } from './harness/startApplication'

interface Point {
  x: number
  y: number
}

let application: Application

beforeAll(async () => {
  const files = { 'Alps.md': 'one', 'Baltic.md': 'two', 'Crete.md': 'three', 'Elba.md': 'four' }
  const today = Array.from({ length: 90 }, (_, line) => `Line ${line}`).join('\n\n')
  application = await startApplication({ files: { ...files, [`My Day/${toDayKey(new Date())}.md`]: today } })
  await openFirstVault(application.page)
})
afterAll(() => application.remove())

/** The tabs of each group as they are seen; "*" marks the one that is shown. */
function strips(page: Page): Promise<string[]> {
  return page.$$eval('.tab-group', groups =>
    groups.map(group => {
      const tabs = [...group.querySelectorAll('[role="tab"]')]
      const nameOf = (tab: Element) => tab.textContent.trim().replace(/^My Day.*/, 'My Day')
      return tabs.map(tab => nameOf(tab) + (tab.ariaSelected === 'true' ? '*' : '')).join(', ')
    }),
  )
}

async function expectStrips(...expected: string[]): Promise<void> {
  await eventually(async () => expect(await strips(application.page)).toEqual(expected))
}

const pressWithCtrl = (key: KeyInput) => pressTogether(application.page, 'Control', key)

async function centreOf(selector: string): Promise<Point> {
  const { x, y, width, height } = await boxOf(application.page, selector)
  return { x: x + width / 2, y: y + height / 2 }
}

async function drag(from: Point, to: Point, beforeRelease?: () => Promise<void>): Promise<void> {
  const { mouse } = application.page
  await mouse.move(from.x, from.y)
  await mouse.down()
  await mouse.move(to.x, to.y, { steps: 10 })
  await beforeRelease?.()
  await mouse.up()
}

async function scrollToLine(line: string): Promise<void> {
  const element = await application.page.waitForSelector(`.ProseMirror ::-p-text(${line})`)
  await element!.evaluate(async shown => {
    shown.scrollIntoView()
    // The application looks where the page is once that rests.
    await new Promise(resolve => setTimeout(resolve, 200))
  })
}

/** Waits until a page on the screen begins with this line. */
function expectAtTop(line: string): Promise<void> {
  return eventually(async () => {
    const tops = await application.page.$$eval('#editor-wrapper', scrollers =>
      scrollers.map(scroller => {
        const { x, y, width } = scroller.getBoundingClientRect()
        return document.elementFromPoint(x + width / 2, y + 1)!.textContent
      }),
    )
    expect(tops).toContainEqual(expect.stringMatching(new RegExp(`^${line}\\b`)))
  })
}

const widthOfGroup = (index: number) =>
  application.page.$$eval('.tab-group', (groups, position) => groups[position]!.clientWidth, index)

test('tabs are opened, dragged, resized and closed by hand, and come back after a restart', async () => {
  const { page } = application
  await pressWithCtrl('t')
  await expectStrips('My Day, New Tab*')
  const { x, y } = await centreOf('.new-tab ::-p-text(Baltic)')
  await page.mouse.click(x, y, { button: 'middle' })
  await page.locator('.new-tab ::-p-text(Crete)').click()
  await expectStrips('My Day, Crete*, Baltic')

  const right = { x: page.viewport()?.width ?? (await page.evaluate(() => innerWidth)) - 40, y: 400 }
  await drag(await centreOf('[role="tab"][title="Baltic"]'), right, () => page.keyboard.press('Escape'))
  await expectStrips('My Day, Crete, Baltic*')
  await drag(await centreOf('[role="tab"][title="Baltic"]'), right)
  await expectStrips('My Day, Crete*', 'Baltic*')
  await drag(await centreOf('[role="tab"][title="Crete"]'), await centreOf('[role="tab"][title="Baltic"]'))
  await expectStrips('My Day*', 'Crete*, Baltic')

  const edge = await centreOf('.resize-handle')
  const before = await widthOfGroup(1)
  await drag(edge, { ...edge, x: edge.x + 60 })
  await eventually(async () => expect(Math.abs((await widthOfGroup(1)) - (before - 60))).toBeLessThan(4))

  await pressWithCtrl('w')
  await expectStrips('My Day*', 'Baltic*')
  await pressWithCtrl('[')
  await expectStrips('My Day*', 'Crete*, Baltic')
  const width = await widthOfGroup(1)
  const yesterday = `h1 ::-p-text(${dailyDocTitleFromDate(subDays(new Date(), 1))})`
  await page.click('[name=myDayPrevTrigger]')
  await page.waitForSelector(yesterday)

  await application.restart()
  await application.page.waitForSelector(yesterday)
  await expectStrips('My Day*', 'Crete*, Baltic')
  expect(Math.abs((await widthOfGroup(1)) - width)).toBeLessThan(4)
})

/** Where a tab has its cross as soon as it is touched. */
async function crossOf(title: string): Promise<Point> {
  const { x, y, width } = await boxOf(application.page, `[role="tab"][title="${title}"]`)
  return { x: x + width - 13, y: y + 13 }
}

test.each(['mouse', 'finger'])('several tabs are closed by pressing in one place with a %s', async means => {
  const { page } = application
  // So narrow that they have to share the room, and the strip is scrolled to its end.
  await page.setViewport({ width: 900, height: 700 })
  await page.locator('[role="tab"][title="Baltic"]').click()
  for (const title of ['Alps', 'All Pages', 'Elba'])
    await page.locator(`#sidebar [title="${title}"]`).click({ button: 'middle' })
  await page.locator('[role="tab"][title="Elba"]').click()
  await expectStrips('My Day*', 'Crete, Baltic, Alps, All Pages, Elba*')
  const { x, y } = await crossOf('Alps')
  // A mouse that lies elsewhere does not count meanwhile.
  await page.mouse.move(450, 400)
  if (means === 'finger') {
    await page.touchscreen.tap(x, y)
    await expectStrips('My Day*', 'Crete, Baltic, Alps*, All Pages, Elba')
  }
  for (let tabs = 4; tabs > 1; tabs--) {
    await (means === 'finger' ? page.touchscreen.tap(x, y) : page.mouse.click(x, y))
    await page.waitForFunction(
      count => document.querySelectorAll('.tab-group:last-child [role=tab]').length === count,
      {},
      tabs,
    )
  }
})

test('a finger that has closed tabs in one place still shows another one by its end', async () => {
  const { page } = application
  await page.setViewport({ width: 1400, height: 700 })
  const { x, y } = await crossOf('Crete')
  await page.touchscreen.tap(x, y)
  await expectStrips('My Day*', 'Crete*, Baltic')
})

test('a long page begins with the same line when its tab gets another width', async () => {
  const { page, folder } = application
  const lines = Array.from({ length: 90 }, (_, line) => `- [ ] Task ${line} ${'and so on '.repeat(line % 30)}`)
  await writeFile(join(folder, 'Novel.md'), lines.join('\n'))
  await exposeServices(page)
  await openPage(page, 'Novel')
  await scrollToLine('Task 59')

  const tab = '[role="tab"][title="Novel"]'
  await page.locator('[role="tab"][title="Baltic"]').click()
  await page.setViewport({ width: 900, height: 700 })
  await page.locator(tab).click()
  await expectAtTop('Task 59')

  await page.locator(tab).click({ button: 'right' })
  await page.locator('button ::-p-text(Split and Move Right)').click()
  await expectStrips('My Day*', 'Baltic*', 'Novel*')
  await expectAtTop('Task 59')
  await pressWithCtrl('[')
  await expectStrips('My Day*', 'Novel*, Baltic')
  await expectAtTop('Task 59')
})

test('My Day is still where it was read after a restart', async () => {
  await application.page.click('[name=myDayTodayTrigger]')
  await scrollToLine('Line 60')
  await application.restart()
  await expectAtTop('Line 60')
})
