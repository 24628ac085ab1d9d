import { mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { openPage } from './harness/openPage'
import { pastePicture } from './harness/pastePicture'
import { type Application, startApplication } from './harness/startApplication'

let application: Application
/** What the person chooses next. */
let chosen = ''
beforeAll(async () => {
  application = await startApplication({
    answers: { openDirectory: () => Promise.resolve(chosen) },
    files: { 'Garden/Beds.md': 'Sow [[Peas]]', 'Garden/Peas.md': 'Green', 'Old.md': 'Old' },
  })
  chosen = application.folder
  await openFirstVault(application.page)
  await exposeServices(application.page)
})
afterAll(async () => {
  await application.remove()
  await rm(chosen, { recursive: true, force: true })
})

/** Waits until the window's pages, without the page of the day, are these: id, title and folder by title. */
const untilPages = (expected: Record<string, string | null>) =>
  application.page.waitForFunction(
    pages => {
      const { page, folder } = window.services.entities
      const found = page.list().filter(({ dailyDoc }) => !dailyDoc)
      const isThere = ([title, name]: [string, string | null]) =>
        found.some(
          ({ title: own, projectId }) => own === title && (folder.byId(projectId ?? '')?.name ?? null) === name,
        )
      return found.length === Object.keys(pages).length && Object.entries(pages).every(isThere)
    },
    {},
    expected,
  )
const idOf = (title: string) =>
  application.page.evaluate(name => window.services.entities.page.list().find(page => page.title === name)?.id, title)
const contentOf = (id?: string) =>
  application.page.evaluate(page => window.services.entities.page.byId(page ?? '')?.content, id)

test('what other programs do in the folder shows in the window, each as what it was', async () => {
  const { folder, page } = application
  await untilPages({ Beds: 'Garden', Peas: 'Garden', Old: null })
  const [beds, peas] = [await idOf('Beds'), await idOf('Peas')]
  expect(await contentOf(beds)).toContain(`id="${peas}"`)

  await writeFile(join(folder, 'Garden/Beds.md'), 'Sow beans')
  await rename(join(folder, 'Garden/Peas.md'), join(folder, 'Sweet peas.md'))
  await rm(join(folder, 'Old.md'))
  await mkdir(join(folder, 'Kitchen'))
  await writeFile(join(folder, 'Kitchen/Soup.md'), 'Hot')
  await untilPages({ Beds: 'Garden', 'Sweet peas': null, Soup: 'Kitchen' })

  expect(await idOf('Sweet peas')).toBe(peas)
  await page.waitForFunction(id => window.services.entities.page.byId(id)?.content?.includes('beans'), {}, beds!)
})

test('a picture that another program draws anew is drawn anew in the open page', async () => {
  const { folder, page } = application
  const draw = (width: number) =>
    writeFile(join(folder, 'plot.svg'), `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="9"/>`)
  const untilShown = (width: number) =>
    page.waitForFunction(
      expected => document.querySelector<HTMLImageElement>('.ProseMirror img')?.naturalWidth === expected,
      {},
      width,
    )
  await draw(20)
  await writeFile(join(folder, 'Plot.md'), '![](plot.svg)')
  await openPage(page, 'Plot')
  await untilShown(20)
  await draw(30)
  await untilShown(30)
})

test('files of other pages follow a page that is renamed here', async () => {
  const { folder, page } = application
  await writeFile(join(folder, 'Menu.md'), '* [[Soup]]')
  await page.waitForFunction(() => window.services.entities.page.list().some(({ title }) => title === 'Menu'))
  const soup = await idOf('Soup')
  await page.evaluate(id => window.services.entities.page.update({ id, title: 'Broth' }), soup!)
  await expect.poll(() => readFile(join(folder, 'Menu.md'), 'utf8'), { timeout: 10_000 }).toBe('* [[Broth]]\n')
})

test('what is typed in a page whose file goes away lands in no other page, and writes the file again', async () => {
  const { folder, page } = application
  const [gone, other] = [join(folder, 'Draft.md'), join(folder, 'Neighbour.md')]
  await Promise.all([writeFile(gone, 'first'), writeFile(other, 'other')])
  await openPage(page, 'Neighbour')
  await openPage(page, 'Draft')
  await page.locator('.ProseMirror ::-p-text(first)').click()
  await rm(gone)
  await page.waitForSelector('::-p-text(This page was deleted outside of this window)')
  await page.keyboard.press('End')
  await page.keyboard.type(' typed')
  await expect.poll(() => readFile(gone, 'utf8').catch(() => ''), { timeout: 10_000 }).toBe('first typed\n')
  expect(await readFile(other, 'utf8')).toBe('other')

  await rm(gone)
  await page.waitForSelector('::-p-text(This page was deleted outside of this window)')
  await openPage(page, 'Neighbour')
  await page.waitForFunction(() => !window.services.entities.page.list().some(({ title }) => title === 'Draft'))
})

test('a picture that is pasted while others rename the folder of its page becomes a file beside the page', async () => {
  const { folder, page } = application
  await mkdir(join(folder, 'Trips'))
  await writeFile(join(folder, 'Trips/Moon.md'), 'To the moon')
  await page.waitForFunction(() => window.services.entities.page.list().some(({ title }) => title === 'Moon'))
  await openPage(page, 'Moon')
  await page.locator('.ProseMirror ::-p-text(To the moon)').click()
  await rename(join(folder, 'Trips'), join(folder, 'Travels'))
  await pastePicture(page)
  const isBesidePage = async () => {
    const [text, files] = [
      await readFile(join(folder, 'Travels/Moon.md'), 'utf8'),
      await readdir(join(folder, 'Travels')),
    ]
    const [, address = ''] = /\((.*)\)/.exec(text) ?? []
    expect(files.sort()).toEqual(['Moon.md', decodeURIComponent(address)])
  }
  await vi.waitFor(isBesidePage, { timeout: 15_000, interval: 100 })
  await page.waitForSelector('.ProseMirror img[src*="Travels"]')
})

test('pictures of a page that is first opened while its disk is away appear when it is back', async () => {
  const { folder, page } = application
  await writeFile(join(folder, 'bay.svg'), '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="9"/>')
  await writeFile(join(folder, 'Bay.md'), '![](bay.svg)\n\nThe bay ![](bay.svg) at night')
  await page.waitForFunction(() => window.services.entities.page.list().some(({ title }) => title === 'Bay'))
  await rename(folder, `${folder}-away`)
  await page.waitForSelector('::-p-text(The folder of this vault)')
  await openPage(page, 'Bay')
  await page.waitForSelector('.ProseMirror .missing')
  await rename(`${folder}-away`, folder)
  await page.waitForFunction(
    () =>
      [...document.querySelectorAll<HTMLImageElement>('.ProseMirror img')].filter(img => img.naturalWidth === 40)
        .length === 2,
  )
})

test('a picture whose file is away when its page is opened, as while its folder cannot be renamed, appears when it is there', async () => {
  const { folder, page } = application
  const file = join(folder, 'sea.svg')
  await writeFile(file, '<svg xmlns="http://www.w3.org/2000/svg" width="50" height="9"/>')
  await writeFile(join(folder, 'Sea.md'), '![](sea.svg)')
  await page.waitForFunction(() => window.services.entities.page.list().some(({ title }) => title === 'Sea'))
  await rename(file, `${file}.part`)
  await openPage(page, 'Sea')
  await page.waitForSelector('.ProseMirror .missing')
  await rename(`${file}.part`, file)
  await page.waitForFunction(() =>
    [...document.querySelectorAll<HTMLImageElement>('.ProseMirror img')].some(img => img.naturalWidth === 50),
  )
})

test('a vault goes on where its folder is now, with what was written meanwhile', async () => {
  const { folder, page } = application
  await writeFile(join(folder, 'Tea.md'), 'green')
  await openPage(page, 'Tea')
  const listIds = () => page.evaluate(() => window.services.entities.page.list().map(({ id }) => id))
  const ids = await listIds()
  chosen = `${folder}-moved`
  await rename(folder, chosen)
  await page.waitForSelector('::-p-text(Open Moved Folder)')
  await page.locator('.ProseMirror ::-p-text(green)').click()
  await page.keyboard.press('End')
  await page.keyboard.type(' or black')
  await page.locator('::-p-text(Open Moved Folder)').click()
  await expect.poll(() => readFile(join(chosen, 'Tea.md'), 'utf8'), { timeout: 10_000 }).toBe('green or black\n')
  await page.waitForSelector('::-p-text(Open Moved Folder)', { hidden: true })
  expect(await listIds()).toEqual(ids)
})
