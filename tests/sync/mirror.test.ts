import { appendFileSync, existsSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { isEqual } from 'lodash-es'
import { expect, test, vi } from 'vitest'
import { patiently, type Device } from './Device'
import { FolderMirror } from './FolderMirror'
import { joinWithFolders } from './joinWithFolders'

/** Those that end in a number look like files that got one because their name was taken. */
const titles = ['Faro', 'Faro', 'Page 48', 'Page 48 1', '2026', 'Trip 1', 'Trip']

// Nobody promises that both get on with each other. But they must not fill the disk, nor lose a word.
test('the folders of two devices come to rest although another program mirrors them, and nothing that was written is lost', async context => {
  const devices = await joinWithFolders('encrypted', context)
  const [laptop, desktop] = devices

  const words: string[] = []
  const newWord = () => {
    words.push(`word${words.length}x`)
    return words.at(-1)!
  }
  const write = async (device: Device, id: string, fields = {}) => {
    const { content: basedOn = '' } = ((await device.get('documents', id)) ?? {}) as { content?: string }
    return device.save('documents', { id, ...fields, basedOn, content: `${basedOn}<p>${newWord()}</p>` })
  }
  const photograph = async (path: string) => {
    // On a busy machine the page has no file yet. One that others put there is another page.
    await vi.waitUntil(() => existsSync(path), patiently)
    const word = newWord()
    writeFileSync(join(dirname(path), `${word}.png`), word)
    appendFileSync(path, `\n![](${word}.png)\n`)
  }

  await laptop.save('projects', { id: 'work', name: 'Work', type: 'folder' })
  // Nobody can change what has not arrived yet.
  await expect.poll(() => desktop.get('projects', 'work'), patiently).toBeDefined()
  for (const [index, title] of titles.entries()) {
    const device = devices[index % 2]!
    const id = `page${index}`
    await write(device, id, { title, projectId: index % 3 === 0 ? 'work' : null })
    await wait(300)
    const { filepath } = await write(device, id)
    if (index % 2) await photograph(String(filepath))
  }
  const listUnsaid = async (device: Device) => {
    const texts = JSON.stringify(await device.list('documents'))
    return words.filter(word => !texts.includes(word))
  }
  // What the other program brings before the cloud does can stand twice. On a busy machine that would be any page.
  for (const device of devices) await expect.poll(() => listUnsaid(device), patiently).toEqual([])
  new FolderMirror(laptop.folder, desktop.folder).start(context)

  await desktop.save('projects', { id: 'work', name: 'Travel 2' })
  await laptop.save('documents', { id: 'page1', title: 'Lagos' })
  await wait(3000)
  laptop.line.cut()
  for (const device of devices) await write(device, 'page2')
  await wait(3000)
  laptop.line.mend()
  await write(desktop, 'page3')

  // An application that waits for the other program writes after twelve seconds at the latest.
  let files: Record<string, string>[] = []
  let restsSince = 0
  const isAtRest = () => {
    const now = devices.map(device => device.files())
    if (!isEqual(now, files)) restsSince = Date.now()
    files = now
    return Date.now() - restsSince > 15_000
  }
  await vi.waitUntil(isAtRest, { timeout: 80_000, interval: 200 })
  expect(files[0]).toEqual(files[1])
  const numberedTwice = Object.keys(files[0]!).filter(path => / \d+ \d+\.md$/.test(path))
  expect(numberedTwice.filter(path => !path.endsWith('Page 48 1.md'))).toEqual([])

  const texts = (await laptop.list('documents')).map(({ content }) => String(content))
  const versions = await Promise.all(devices.map(device => device.list('versions')))
  const said = JSON.stringify([texts, versions])
  expect(words.filter(word => !said.includes(word))).toEqual([])
  for (const text of texts) for (const word of words) expect(text.split(`<p>${word}<`).length).toBeLessThan(3)
}, 150_000)
