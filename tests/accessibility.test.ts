import { addDays, setHours, startOfDay } from 'date-fns'
import type { KeyInput, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { toDayKey } from '@/shared/dates'
import { findSeriousFaults } from './harness/findSeriousFaults'
import { openFirstVault } from './harness/openFirstVault'
import { pressTogether } from './harness/pressTogether'
import { type Application, startApplication } from './harness/startApplication'

const today = startOfDay(new Date())
const on = (days: number) => `start:date:${addDays(today, days).getTime()}`
const at = (hour: number) => `start:datetime:${setHours(today, hour).getTime()}`

const files = {
  [`My Day/${toDayKey(today)}.md`]: `Slept well.\n\n- [x] Water the seedlings\n- [ ] Read [[Kitchen garden]]`,
  'Kitchen garden.md': [
    'Four beds along the south wall, see [[Seed list]]. #garden',
    '## This week',
    `- [x] Measure the wall  ${at(9)}\n- [ ] Order boards  ${at(14)}\n- [ ] Test the soil  ${on(-1)}`,
    '| Bed | Spring |\n| --- | --- |\n| 1 | Peas |',
    '```js\nconst beds = 4\nconst rows = 12\n```',
  ].join('\n\n'),
  'Garden/Seed list.md': 'Peas and kale for the garden',
}

let application: Application
let page: Page

beforeAll(async () => {
  application = await startApplication({ files })
  page = application.page
})
afterAll(() => application.remove())

const click = (selector: string) => page.locator(selector).click()

const press = (...keys: KeyInput[]) => pressTogether(page, ...keys)

test('the welcome has no serious fault', async () => {
  await page.waitForSelector('::-p-text(Get Started)')
  expect(await findSeriousFaults(page)).toEqual([])
})

const screens = [
  {
    name: 'the settings',
    async show() {
      await openFirstVault(page)
      await page.waitForSelector('#sidebar ::-p-text(Kitchen garden)')
      await click('button[aria-label="My account"]')
      await click('[role="dialog"] nav ::-p-text(Appearance)')
    },
    shown: '.settings-page',
  },
  {
    name: 'the preferences',
    show: () => click('[role="dialog"] nav ::-p-text(Preferences)'),
    shown: '::-p-text(Spell)',
  },
  {
    name: 'My Day with its timeline',
    async show() {
      await press('Escape')
      await page.waitForSelector('.modal-container', { hidden: true })
      await click('nav ::-p-text(My Day)')
      await click('button[aria-label="Timeline"]')
    },
    shown: '.my-day-panel ::-p-text(Order boards)',
  },
  {
    name: 'what the timeline shows',
    show: () => click('[aria-label="Display Settings"]'),
    shown: '::-p-text(Calendar Settings)',
  },
  {
    name: 'a page',
    async show() {
      await press('Escape')
      await click('#sidebar ::-p-text(Kitchen garden)')
    },
    shown: '.ProseMirror table',
  },
  {
    name: 'the tools of a table',
    async show() {
      await click('.ProseMirror td')
      await press('Alt', 'F10')
    },
    shown: '[aria-label="Add row above"], .bubble-menu button:focus',
  },
  {
    name: 'the kept states of a page',
    async show() {
      await press('Escape')
      await page.keyboard.type('Ash')
      await click('#sidebar ::-p-text(Kitchen garden)')
      await page.locator('#sidebar ::-p-text(Kitchen garden)').click({ button: 'right' })
      await click('::-p-text(Version History)')
    },
    shown: '.version-history h1',
  },
  {
    name: 'the form of an event',
    async show() {
      await press('Escape')
      await page.waitForSelector('.modal-container', { hidden: true })
      await click('nav ::-p-text(My Day)')
      await click('[aria-label="New Event"]')
    },
    shown: '.event-form',
  },
  { name: 'a list to choose from', show: () => click('[aria-label="Repeat"] button'), shown: '[role="option"]' },
  {
    name: 'the days of a month',
    async show() {
      await press('Escape')
      await click('.day-field')
    },
    shown: '.day:focus',
  },
  {
    name: 'a new tab',
    async show() {
      await press('Escape')
      await press('Escape')
      await page.waitForSelector('.modal-container', { hidden: true })
      await press('Control', 't')
      await press('Escape')
    },
    shown: '.new-tab',
  },
  { name: 'a list of pages', show: () => click('nav ::-p-text(All Pages)'), shown: '.page-row' },
  { name: 'the filters of a list', show: () => click('.controls-button'), shown: '::-p-text(Select labels)' },
  {
    name: 'the search',
    async show() {
      await press('Escape')
      await press('Control', 'Shift', 'f')
      await page.waitForSelector('[role=search] input:focus')
      await page.keyboard.type('garden')
    },
    shown: '.search-result .excerpt',
  },
]

test.for(screens)('$name: no serious fault', async ({ show, shown }) => {
  await show()
  await page.waitForSelector(shown)
  expect(await findSeriousFaults(page)).toEqual([])
})
