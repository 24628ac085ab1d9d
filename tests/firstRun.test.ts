import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { eventually } from './harness/eventually'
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
