import { execFile, spawn, type ChildProcess } from 'node:child_process'
import { generateKeyPairSync } from 'node:crypto'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { chmod, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import puppeteer, { type Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { findBrowser } from '../host/shell/chromium/findBrowser'
import { eventually } from './harness/eventually'
import { openFirstVault } from './harness/openFirstVault'
import { type Application, startApplication } from './harness/startApplication'

const run = promisify(execFile)
let folder: string
let application: Application
let launcher: ChildProcess | undefined
let fault: 'forged feed' | 'damaged file' | null = 'forged feed'
const crashReports: string[] = []

const server = createServer((request, response) => {
  if (request.method === 'POST')
    return void request.on('data', text => crashReports.push(String(text))).on('end', () => response.end())
  void readFile(join(folder, request.url!)).then(bytes => {
    if (fault === 'forged feed') return response.end(bytes.toString().replaceAll('2.0.1', '2.0.0'))
    response.end(fault === 'damaged file' && request.url!.endsWith('.tgz') ? bytes.fill(0, 500, 600) : bytes)
  })
})
const address = () => `http://127.0.0.1:${(server.address() as AddressInfo).port}`

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'velnor-releases-'))
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const key = join(folder, 'key.pem')
  await writeFile(key, generateKeyPairSync('ed25519').privateKey.export({ type: 'pkcs8', format: 'pem' }))
  const env = { ...process.env, VELNOR_RELEASE_KEY: key, VELNOR_UPDATE_FEED: `${address()}/feed.json` }
  for (const version of ['1.99.0', '2.0.1'])
    await run('node', ['scripts/release.mjs', '--out', folder, '--version', version], { env })
  await run('tar', ['-xzf', 'velnor-1.99.0.tgz'], { cwd: folder })
  await writeFile(join(folder, 'browser'), `#!/bin/sh\nexec "${findBrowser()}" --remote-debugging-port=0 "$@"\n`)
  await chmod(join(folder, 'browser'), 0o755)

  application = await startApplication({ files: { 'Kept.md': 'Words' } })
  await openFirstVault(application.page)
  await application.page.waitForSelector('[role="treeitem"][title="Kept"]')
}, 180_000)

afterAll(async () => {
  if (launcher?.kill()) await once(launcher, 'exit')
  server.close()
  await application.remove()
  await rm(folder, { recursive: true, force: true })
})

function windowOf(version: string): Promise<Page> {
  return eventually(async () => {
    const [port, path] = (await readFile(join(application.profile, 'browser/DevToolsActivePort'), 'utf8')).split('\n')
    const [page] = await (await puppeteer.connect({ browserWSEndpoint: `ws://127.0.0.1:${port}${path}` })).pages()
    expect(await page!.evaluate(() => window.config.version)).toBe(version)
    return page!
  })
}

async function chooseInHelp(page: Page, entry: string): Promise<void> {
  await page.locator('[aria-label="Show Help Menu"]').click()
  await page.locator(`[role="menuitem"] ::-p-text(${entry})`).click()
}

test(
  'a release refuses forged and damaged updates, takes a good one, and keeps the data',
  { timeout: 120_000 },
  async () => {
    await chooseInHelp(application.page, 'Check for Updates')
    await application.page.waitForSelector('::-p-text(runs from a checkout)')
    await application.quit()

    const env = {
      ...process.env,
      VELNOR_BROWSER: join(folder, 'browser'),
      VELNOR_CRASH_REPORT_URL: `${address()}/crashes`,
    }
    // What it does not bundle is there too.
    await run('node', ['-e', "import('@napi-rs/keyring')"], { cwd: join(folder, 'velnor/versions/1.99.0') })
    launcher = spawn('node', ['velnor/velnor.mjs', '--headless', '--profile', application.profile], {
      cwd: folder,
      env,
    })
    const page = await windowOf('1.99.0')
    const check = () => page.evaluate(() => window.hostBridge!.checkForUpdates())
    await expect(check()).rejects.toThrow('not signed')

    fault = 'damaged file'
    await check()
    await eventually(() => expect(crashReports.join()).toContain('The update is damaged'))
    expect(existsSync(join(folder, 'velnor/versions/2.0.1'))).toBe(false)

    await page.evaluate(() =>
      dispatchEvent(new ErrorEvent('error', { error: new Error('No answer from /reset?token=secret') })),
    )
    await eventually(() => expect(crashReports.join()).toContain('No answer from /reset'))
    expect(crashReports.join()).not.toContain('secret')

    fault = null
    await check()
    await chooseInHelp(page, 'Restart & Update')
    const updated = await windowOf('2.0.1')
    await updated.waitForSelector('[role="treeitem"][title="Kept"]')
    expect(launcher.exitCode).toBe(0)
    await updated.evaluate(() => window.hostBridge!.close())
  },
)
