import type { KeyInput, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { openPage } from './harness/openPage'
import { pressTogether } from './harness/pressTogether'
import { type Application, startApplication } from './harness/startApplication'

/** Longer walks find more: VELNOR_STEPS=500, VELNOR_SEED=7, and VELNOR_SLOWDOWN=3 for a window with a third of a core. */
const steps = Number(process.env['VELNOR_STEPS'] ?? 40)
const seed = Number(process.env['VELNOR_SEED'] ?? 1)
const slowdown = Number(process.env['VELNOR_SLOWDOWN'] ?? 1)

let application: Application
let page: Page
let chosenFolder = () => application.folder

beforeAll(async () => {
  const files = { 'Alps.md': 'one [[Baltic]] two', 'Baltic.md': 'two', 'Crete.md': 'three', 'Lakes/Geneva.md': 'four' }
  application = await startApplication({ files, answers: { openDirectory: () => Promise.resolve(chosenFolder()) } })
  await prepare()
  await openFirstVault(page)
  await openPage(page, 'Alps')
})
afterAll(() => application.remove())

async function prepare(): Promise<void> {
  page = application.page
  if (slowdown > 1) {
    const session = await page.createCDPSession()
    await session.send('Emulation.setCPUThrottlingRate', { rate: slowdown })
  }
  await exposeServices(page)
}

const press = (...keys: KeyInput[]) => pressTogether(page, ...keys)
const type = (text: string) => page.keyboard.type(text)

/** Where a word stands: in the focused field, or in the text of the shown page. */
function placeOf(word: string): Promise<string> {
  return page.evaluate(word => {
    const focused = document.activeElement as HTMLInputElement | null
    if (focused?.value?.includes(word)) return focused.ariaLabel ?? 'field'
    const text = document.querySelector('.tab-group.active .ProseMirror')?.textContent ?? ''
    return text.includes(word) ? 'text' : 'nowhere'
  }, word)
}

test('a search that is begun while the last page comes back keeps its letters', async () => {
  await page.click('.ProseMirror')
  await type('caret ')
  await application.restart()
  page = application.page
  await page.waitForSelector('.app-header')
  await press('Control', 'k')
  await type('Baltic sea')
  await prepare()
  await page.waitForSelector('.ProseMirror')
  expect(await page.$eval('[role=search] input:focus', input => input.value)).toBe('Baltic sea')
  await press('Escape')
})

test('what is typed right after a choice belongs to the page that opens', async () => {
  await press('Control', 'k')
  await type('Baltic')
  await press('Enter')
  await type('letters ')
  await eventually(async () => expect(await placeOf('letters two')).toBe('text'))
  expect(await page.title()).toMatch(/^Baltic /)
})

test('what is typed right after a date in a task stays there, however soon the caret goes to the end', async () => {
  await page.evaluate(() =>
    window.services.entities.page.create({ title: 'Shopping', content: '<p>first</p><p>last</p>' }),
  )
  await openPage(page, 'Shopping')
  await page.locator('.ProseMirror ::-p-text(first)').click()
  await press('End')
  await type('\n[] buy milk tomorrow\nbread')
  await press('Control', 'End')
  await type(' end')
  await eventually(async () => expect(await placeOf('last end')).toBe('text'))
  expect(await page.$eval('.tab-group.active .ProseMirror', text => text.textContent)).toMatch(/milk.*bread.*last end$/)
})

test('what was typed before a click stands where it was typed', async () => {
  await page.evaluate(() =>
    window.services.entities.page.create({ title: 'Errands', content: '<p>first</p><p>middle</p><p>last</p>' }),
  )
  await openPage(page, 'Errands')
  await page.locator('.ProseMirror ::-p-text(first)').click()
  await press('End')
  await type('\n[] and 3 breads\ncheese')
  const place = await page.$('.ProseMirror ::-p-text(last)')
  await place!.click()
  await press('End')
  await type(' word')
  await eventually(async () => expect(await placeOf('last word')).toBe('text'))
  const text = await page.$eval('.tab-group.active .ProseMirror', element => (element as HTMLElement).innerText)
  expect(text.split(/\s*\n\s*/).filter(Boolean)).toEqual([
    'first',
    expect.stringMatching('and 3 breads'),
    'cheese',
    'middle',
    'last word',
  ])
  await page.reload()
  await prepare()
})

test('what is typed while a dialog opens is not written in the page behind it', async () => {
  await press('Control', 'k')
  await type('preferences')
  await page.waitForSelector('.search-result ::-p-text(Settings > Preferences)')
  await press('Enter')
  await type('stray ')
  await page.waitForSelector('[role="dialog"]')
  await type('stray ')
  expect(await placeOf('stray')).toBe('nowhere')
  await press('Escape')
  await page.waitForSelector('[role="dialog"]', { hidden: true })
})

test.each([
  { place: 'a page', begin: () => page.click('.tab-group.active .ProseMirror') },
  { place: 'a page that opens just then', begin: () => press('Control', 'n') },
])('a dialog that opens by itself takes nothing that is typed into $place', async ({ begin }) => {
  await page.evaluate(() => {
    const openSoon = () =>
      setTimeout(() => {
        const end = performance.now() + 300
        while (performance.now() < end);
        window.services.utils.navigation.openSettings('preferences')
      }, 200)
    window.addEventListener('keydown', openSoon, { capture: true, once: true })
  })
  await begin()
  await page.keyboard.type('without a look ', { delay: 40 })
  await page.waitForSelector('[role="dialog"]')
  await press('Escape')
  await page.waitForSelector('[role="dialog"]', { hidden: true })
  await type('and on')
  await eventually(async () => expect(await placeOf('without a look and on')).not.toBe('nowhere'))
})

test('what is typed after the only open page was deleted begins a new one', async () => {
  await page.evaluate(() => window.services.tabs.closeTabsByFilter(() => true))
  await page.evaluate(() => window.services.entities.page.create({ title: 'Aside', content: '' }))
  await openPage(page, 'Aside')
  await page.locator('[aria-label="Pages"] [title="Aside"] .name').click({ button: 'right' })
  await page.locator('.context-menu-container ::-p-text(Delete)').click()
  await page.waitForSelector('.new-page:focus')
  await type('Hello again')
  await eventually(async () => expect(await placeOf('Hello again')).toBe('Title'))
})

test('neither Ctrl with a click on a link nor the arrow up with other keys takes the caret away', async () => {
  await openPage(page, 'Alps')
  await page.locator('.ProseMirror ::-p-text(one)').click({ offset: { x: 1, y: 8 } })
  await press('Alt', 'Shift', 'ArrowUp')
  await press('Shift', 'ArrowUp')
  await type('first ')
  await page.keyboard.down('Control')
  await page.click('.ProseMirror .inline-document-link')
  await page.keyboard.up('Control')
  await type('second ')
  await eventually(async () => expect(await placeOf('first second ')).toBe('text'))
  expect(await page.$('.ProseMirror .inline-document-link')).not.toBeNull()
})

test('what is typed right after another vault was chosen belongs to the page that it shows', async () => {
  chosenFolder = () => application.profile
  const name = await page.evaluate(async () => {
    const { entities, utils } = window.services
    const name = entities.vault.active!.name
    utils.onboarding.setNewVaultPath(await window.hostBridge!.selectDirectory())
    utils.onboarding.setNewVaultName('Second')
    utils.onboarding.setNewVaultType('local')
    await entities.vault.createNewVault('Settings')
    return name
  })
  await page.click('.workspace-selector')
  await page.locator(`.workspace-selector-dropdown ::-p-text(${name})`).click()
  await type('whole words ')
  await eventually(async () => expect(await placeOf('whole words ')).toBe('text'))
})

test('a letter that waited until an empty tab was there begins its page', async () => {
  await press('Control', 't')
  await press('Escape')
  await page.waitForSelector('.new-page:focus')
  await page.evaluate(() => {
    const letter = new KeyboardEvent('keydown', { key: 'T', bubbles: true, cancelable: true })
    document.activeElement!.dispatchEvent(letter)
  })
  await type('rip')
  await eventually(async () =>
    expect(await page.$eval('[aria-label=Title]', title => (title as HTMLTextAreaElement).value)).toBe('Trip'),
  )
})

/** The same walk for the same seed. */
function createChance(state: number) {
  return (below: number): number => {
    state = (state * 48271) % 2147483647
    return state % below
  }
}

test(
  'wherever one goes, the next word stands where the caret is, or in the shown page',
  async () => {
    const chance = createChance(seed)
    const pages = '[aria-label="Pages"] [role="treeitem"] .name'

    async function click(selector: string, held?: KeyInput): Promise<void> {
      const found = await page.$$(selector)
      if (held) await page.keyboard.down(held)
      // One of them may be out of sight.
      await found[chance(found.length || 1)]?.click().catch(() => {})
      if (held) await page.keyboard.up(held)
    }
    async function openMenu(): Promise<void> {
      const [first] = await page.$$(pages)
      await first!.click({ button: 'right' })
      await page.waitForSelector('.context-menu-container ::-p-text(Rename)')
    }

    const walk: Record<string, () => Promise<unknown>> = {
      'a page of the sidebar': () => click(pages),
      'a page, opened behind': () => click(pages, 'Control'),
      'a tab': () => click('[role="tab"] .title'),
      'the end of a tab': () => press('Control', 'w'),
      'the x of a tab': async () => {
        await page.hover('[role="tab"]').catch(() => {})
        await click('[role="tab"]:hover .close')
      },
      'the search': () => press('Control', 'k'),
      'a search that is given up': async () => {
        await press('Control', 'k')
        await type('cr')
        await press('Escape')
      },
      'a page that is found': async () => {
        await press('Control', 'k')
        await type(['Alps', 'Crete', 'Geneva'][chance(3)]!)
        await press('Enter')
      },
      'the full search': async () => {
        await press('Control', 'Shift', 'F')
        await type('two')
        await press('Escape')
      },
      'a new page': () => press('Control', 'n'),
      'a new tab': () => press('Control', 't'),
      'the page before': () => press('Control', '['),
      'the settings': async () => {
        await press('Control', ',')
        await page.waitForSelector('[role="dialog"]')
        await press('Escape')
      },
      'a menu': async () => {
        await openMenu()
        await press('Escape')
      },
      'another name': async () => {
        await openMenu()
        await page.locator('.context-menu-container ::-p-text(Rename)').click()
        await page.waitForSelector('.name-field:focus')
        await type('!')
        await click(pages)
      },
      'a notice': async () => {
        await page.evaluate(() => window.services.utils.page.newPage({ title: 'Copy' }, { showNotification: true }))
        await page.locator('.notification-close').click()
      },
      'the vaults': async () => {
        await click('.workspace-selector')
        await press('Escape')
      },
      'out of the text': () => press('Escape'),
      'the panel': () => press('Control', 'Shift', 'P'),
      'find in the page': () => press('Control', 'f'),
      'the text': () => click('.ProseMirror'),
      'the title': () => click('[aria-label="Title"]'),
      'a new start': async () => {
        await application.restart()
        await prepare()
        await page.waitForSelector('.app-header')
      },
    }

    const ways = Object.keys(walk)
    const log: string[] = []
    for (let step = 0; step < steps; step++) {
      const way = ways[chance(ways.length)]!
      await walk[way]!()
      const word = `q${[...step.toString()].map(digit => 'bcdfghjklm'[Number(digit)]).join('')}z`
      await type(word)
      log.push(`${way}: ${word}`)
      await eventually(async () => {
        const kind = await page.evaluate(() => window.services.tabs.activeTab()?.type)
        const hasText = kind === 'document' || kind === 'my_day'
        expect(hasText ? await placeOf(word) : 'no page', log.slice(-4).join('\n')).not.toBe('nowhere')
      })
    }
  },
  Math.max(60_000, steps * 2000 * slowdown),
)
