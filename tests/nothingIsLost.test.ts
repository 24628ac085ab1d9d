import { execFileSync } from 'node:child_process'
import { appendFile, mkdir, readdir, readFile, rm, stat, utimes } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { type Application, startApplication } from './harness/startApplication'

const large = 'short\n\n'.repeat(60_000)
const patience = { timeout: 20_000 }

let application: Application
beforeAll(async () => {
  application = await startApplication({
    files: {
      'Plan.md': '\uFEFF---\r\ntags: [a]\r\n---\r\n* first\r\n\r\nlast',
      'Work/Log.md': 'log',
      'Large.md': large,
    },
  })
  await openFirstVault(application.page)
  await untilOpen()
})
afterAll(() => application.remove())

const pathOf = (file: string) => join(application.folder, file)
const read = (file: string) => readFile(pathOf(file), 'utf8').catch(() => '')
const contentOf = (title: string) =>
  application.page.evaluate(
    name => window.services.entities.page.list().find(page => page.title === name)?.content,
    title,
  )

async function untilOpen(): Promise<void> {
  await application.page.waitForSelector('.tabs-content')
  await exposeServices(application.page)
  await application.page.waitForFunction(
    () => window.services.entities.page.list().filter(page => page.filepath).length >= 3,
  )
}

async function open(title: string): Promise<void> {
  await application.page.evaluate(async name => {
    const { entities, tabs } = window.services
    await tabs.openTab(tabs.createNewTabObject(entities.page.list().find(page => page.title === name)!.id, 'document'))
  }, title)
}

async function typeBehind(title: string, word: string, text: string): Promise<void> {
  await open(title)
  await application.page.locator(`.ProseMirror ::-p-text(${word})`).click()
  await application.page.keyboard.press('End')
  await application.page.keyboard.type(text)
}

test('a letter changes nothing else in the file', async () => {
  await typeBehind('Plan', 'last', 's')
  await expect.poll(() => read('Plan.md'), patience).toBe('\uFEFF---\r\ntags: [a]\r\n---\r\n* first\r\n\r\nlasts\r\n')
})

test('what another program adds while somebody types is in a file in the end, whenever it comes', async () => {
  const words: string[] = []
  for (const delay of [20, 100, 250, 450]) {
    await typeBehind('Plan', 'first', ` typed${delay}`)
    for (const [word, pause] of [
      [`one${delay}`, delay],
      [`two${delay}`, 600],
    ] as const) {
      await wait(pause)
      await appendFile(pathOf('Plan.md'), `\r\n${word}`)
      words.push(word)
    }
    words.push(`typed${delay}`)
  }
  const readAll = async () => (await Promise.all((await readdir(application.folder)).map(read))).join(' ').split(/\s+/)
  await application.page.waitForFunction(
    expected => expected.every(word => window.services.entities.page.list().some(page => page.content?.includes(word))),
    {},
    words,
  )
  await expect.poll(readAll, patience).toEqual(expect.arrayContaining(words))
})

test('a page too large to draw says so', async () => {
  await open('Large')
  await application.page.waitForSelector('::-p-text(This page is too large)')
  expect(await read('Large.md')).toBe(large)
})

test('what is added right after the end is there at the next start, also under the same time', async () => {
  await typeBehind('Log', 'log', ' typed')
  const clientId = await application.page.evaluate(() => window.config.clientId)
  await application.quit()
  const { mtimeMs } = await stat(pathOf('Work/Log.md'))
  await appendFile(pathOf('Work/Log.md'), ' added')
  await utimes(pathOf('Work/Log.md'), mtimeMs / 1000, mtimeMs / 1000)
  await application.start()
  await untilOpen()
  await expect.poll(() => contentOf('Log'), patience).toBe('<p>log typed</p><p> added</p>')
  expect(await application.page.evaluate(() => window.config.clientId)).toBe(clientId)
})

test.each([0, 750])('a folder renamed twice and cut off after %d ms is there with its page, once', async pause => {
  const name = `Job ${pause}`
  await application.page.evaluate(async last => {
    const { folder } = window.services.entities
    const { id } = folder.list()[0]!
    void folder.update({ id, name: 'Between' })
    await new Promise(resolve => setTimeout(resolve, 100))
    await folder.update({ id, name: last })
  }, name)
  await wait(pause)
  await application.kill()
  await application.start()
  await untilOpen()
  const listLogs = async () => (await readdir(application.folder, { recursive: true })).filter(file => /Log/.test(file))
  await expect.poll(listLogs, patience).toEqual([`${name}/Log.md`])
  expect(await application.page.evaluate(() => window.services.entities.folder.list().map(({ name }) => name))).toEqual(
    [name],
  )
})

test('a folder that is deleted is missed, and filled when it is there again', async () => {
  // The notice moves the text down, and a click in that moment would hit the title.
  await typeBehind('Log', 'log', '')
  await rm(application.folder, { recursive: true })
  await application.page.keyboard.type(' on')
  await application.page.waitForSelector('::-p-text(The folder of this vault is not there)')
  await application.restart()
  await untilOpen()
  await application.page.waitForSelector('::-p-text(The folder of this vault is not there)')

  await mkdir(application.folder)
  await expect.poll(() => read('Job 750/Log.md'), patience).toBe('log typed on\n added')
  await expect.poll(() => read('Plan.md'), patience).toContain('* first typed20')
  await application.page.waitForSelector('.notice-bar', { hidden: true })
})

test('a vault comes back from its folder when the databases are gone', async () => {
  await application.quit()
  await rm(join(application.profile, 'browser/Default/IndexedDB'), { recursive: true })
  await application.start()
  await untilOpen()
  await expect.poll(() => contentOf('Log'), patience).toBe('<p>log typed on</p><p> added</p>')
})

test('a window whose process is killed comes back', async () => {
  const listRenderers = () =>
    execFileSync('ps', ['-A', '-ww', '-o', 'pid=,args='], { encoding: 'utf8' })
      .split('\n')
      .filter(line => line.includes('--type=renderer') && line.includes(application.profile))
  for (const line of listRenderers()) process.kill(parseInt(line, 10), 'SIGKILL')
  await appendFile(pathOf('Job 750/Log.md'), ' later')
  const findLog = async () => {
    await exposeServices(application.page)
    return contentOf('Log')
  }
  await expect.poll(() => Promise.race([findLog().catch(() => ''), wait(1000)]), patience).toContain('later')
})
