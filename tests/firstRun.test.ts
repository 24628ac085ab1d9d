import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { toDayKey } from '@/shared/dates'
import { eventually } from './harness/eventually'
import { openFirstVault } from './harness/openFirstVault'
import { pressTogether } from './harness/pressTogether'
import { type Application, startApplication } from './harness/startApplication'

let application: Application
beforeAll(async () => {
  application = await startApplication()
})
afterAll(() => application.remove())

test('from the first window to a vault with its starter pages on disk', async () => {
  const { page, folder } = application
  await page.locator('::-p-text(Get Started)').click()
  await page.locator('::-p-text(New Vault)').click()
  await page.locator('[aria-label="Vault Name"]').fill('Notes')
  await page.keyboard.press('Enter')
  await page.waitForSelector('#app-frame')

  await eventually(async () => {
    const files = await readdir(join(folder, 'Notes'), { recursive: true })
    expect(files).toContain(join('Get Started with velnor', 'Welcome to velnor.md'))
  })
  const welcome = await readFile(join(folder, 'Notes', 'Get Started with velnor', 'Welcome to velnor.md'), 'utf8')
  expect(welcome).toContain('- [ ] ')
  expect(welcome).toContain('[[Connect Github and Jira')
})

test('a new page takes its title and its text from the first letters typed', async () => {
  const { page, folder } = application
  await pressTogether(page, 'Control', 'n')
  await page.waitForFunction(() => document.activeElement?.closest('.ProseMirror, [contenteditable], textarea, input'))
  await page.keyboard.type('Apollo')
  await page.keyboard.press('Enter')
  await page.keyboard.type('To the moon')
  await eventually(async () => expect(await readFile(join(folder, 'Notes', 'Apollo.md'), 'utf8')).toBe('To the moon\n'))
})

test('who writes while a large folder is still being read goes on in its pages, and makes none a second time', async () => {
  const today = `My Day/${toDayKey(new Date())}.md`
  const many = Array.from({ length: 1500 }, (_, at): [string, string] => [
    `Old/Note ${at}.md`,
    'Some *words*\n'.repeat(50),
  ])
  const files = { ...Object.fromEntries(many), [today]: 'from the morning', 'Trips/Rome.md': 'far' }
  const large = await startApplication({ files })
  onTestFinished(() => large.remove())
  const { page, folder } = large
  await openFirstVault(page)
  await page.locator('.ProseMirror').click()
  await page.keyboard.type('see [[Rome]] ')
  const listDays = () => readdir(join(folder, 'My Day'))
  await vi.waitFor(
    async () => {
      const text = await readFile(join(folder, today), 'utf8')
      expect(
        text
          .split(/(?<=\]\]) |\n/)
          .filter(Boolean)
          .sort(),
      ).toEqual(['from the morning', 'see [[Rome]]'])
      expect(await listDays()).toHaveLength(1)
    },
    { timeout: 45_000, interval: 200 },
  )
  expect(await readdir(folder)).not.toContain('Rome.md')
}, 90_000)
