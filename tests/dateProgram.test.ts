import { execFileSync } from 'node:child_process'
import { chmod, mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { openPage } from './harness/openPage'
import { type Application, startApplication } from './harness/startApplication'

const root = fileURLToPath(new URL('..', import.meta.url))
let folder: string
let application: Application
let page: Page

/** Ours in place of the program that an installation can name. */
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'velnor-dates-'))
  const outfile = join(folder, 'dates.mjs')
  const require = "import { createRequire } from 'node:module'; const require = createRequire(import.meta.url);"
  await build({
    entryPoints: [join(root, 'host/assistant/main.ts')],
    outfile,
    alias: { '@': join(root, 'app') },
    bundle: true,
    platform: 'node',
    format: 'esm',
    banner: { js: `#!/usr/bin/env node\n${require}` },
  })
  await chmod(outfile, 0o755)
  process.env['VELNOR_ASSISTANT'] = outfile
  application = await startApplication({ files: { 'Errands.md': '- [ ] wash the car' } })
  page = application.page
  await openFirstVault(page)
  await exposeServices(page)
  await page.waitForFunction(() => window.devicedriver!.Assistant.isActive(), { polling: 100 })
})
afterAll(async () => {
  delete process.env['VELNOR_ASSISTANT']
  signal('CONT')
  await application.remove()
  await rm(folder, { recursive: true })
})

const signal = (name: 'STOP' | 'CONT') => execFileSync('pkill', [`-${name}`, '-f', folder])
const holds = (text: RegExp) =>
  eventually(async () => expect(await readFile(join(application.folder, 'Errands.md'), 'utf8')).toMatch(text))

test('a program that reads dates is asked first, and Enter does not wait for it', async () => {
  await openPage(page, 'Errands')
  await page.locator('.ProseMirror ::-p-text(wash the car)').click()
  await page.keyboard.press('End')
  await page.keyboard.type(' tomorrow')
  await page.waitForSelector('.date-decoration')
  signal('STOP')
  await page.keyboard.type('\n\ncall Ann on saturday\nbread')
  const text = await page.$eval('.ProseMirror', ({ textContent }) => textContent)
  expect(text).toMatch(/wash the car.*call Ann on saturday.*bread/)
  // What it finds in a line that somebody has left is not offered any more, but the date from above goes.
  signal('CONT')
  await holds(/wash the car +start:.*\n.*call Ann on saturday\s*\n.*bread/)
})
