import { readdir, readFile, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Editor } from '@tiptap/core'
import type { KeyInput, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { boxOf } from './harness/boxOf'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { openPage } from './harness/openPage'
import { pressTogether } from './harness/pressTogether'
import { type Application, startApplication } from './harness/startApplication'

let application: Application
let page: Page

const hostileDrawing =
  '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="40" onload="top.ran=1"><script>top.ran=1</script><circle cx="20" cy="20" r="20"/></svg>'
const hostile = [
  '$\\href{javascript:top.ran=1}{x}$ $<img src=x onerror="top.ran=1">$',
  '$$\n\\frac{1}{\n$$',
  '```mermaid\n%%{init: {"securityLevel": "loose", "htmlLabels": true}}%%\ngraph TD\nA["<img src=x onerror=top.ran=1>"]\nclick A "javascript:top.ran=1"\n```',
  '```mermaid\ngraph TD\nA -->\n```',
  '![](art/drawing.svg)',
].join('\n\n')

const badges = [
  '# Title [![CI][badge]](https://example.com/runs)',
  '- ![[bay #1.png]]',
  '- last ![](https://example.invalid/none.png)',
  '[badge]: art/drawing.svg',
].join('\n\n')
const sharedDiagram = (...lines: string[]) => `First.\n\n${fenced(...lines)}\n\nLast.\n`
const fenced = (...lines: string[]) => `\`\`\`mermaid\n${['graph TD', ...lines].join('\n')}\n\`\`\``
const others =
  '![[paper.pdf|The paper]]\n\n![scan](paper.pdf#page=2)\n\n![](art/talk.wav)\n\n- ![[Bill #1.pdf]]\n- [[paper.pdf|it]]\n'
const openedAddresses: string[] = []

beforeAll(async () => {
  application = await startApplication({
    files: {
      'Plain.md': 'words',
      'Formulas.md': '',
      'Commands.md': '$\\newcommand{\\field}{\\mathbb F}\\field$ and $\\def\\a{\\a\\a}\\a$',
      'Diagram.md': '',
      'Shared.md': sharedDiagram('A', 'B'),
      'Code.md': '',
      'Photos.md': '',
      'Hostile.md': hostile,
      'art/drawing.svg': hostileDrawing,
      'art/sizeless.svg': '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 20 10"><path d="M0 0h20v10z"/></svg>',
      'Trip/Notes.md':
        '![the bay](../art/bay%20%231.png)\n\n![[harbour.PNG]]\n\n![](../art/link.png)\n\n![[sizeless.svg]]\n',
      'Badges.md': badges,
      'Others.md': others,
      'art/Bill #1.pdf': 'a',
      'art/paper.pdf': 'a',
      'art/talk.wav': 'a',
    },
    answers: {
      saveFile: ({ fileName }) => Promise.resolve(join(application.profile, fileName)),
      openAddress: address => void openedAddresses.push(address),
    },
  })
  page = application.page
  const picture = await page.screenshot({ clip: { x: 0, y: 0, width: 300, height: 120 } })
  for (const name of ['bay #1.png', 'harbour.PNG']) await writeFile(join(application.folder, 'art', name), picture)
  await writeFile(join(application.profile, 'private.png'), picture)
  await symlink(join(application.profile, 'private.png'), join(application.folder, 'art/link.png'))
  await openFirstVault(page)
  await exposeServices(page)
})
afterAll(() => application.remove())

const open = (title: string) => openPage(page, title)

async function writeIn(title: string): Promise<void> {
  await open(title)
  await page.locator('.ProseMirror').click()
}

const press = (...keys: KeyInput[]) => pressTogether(page, ...keys)

/** Pastes or drops texts by their type, and a picture for each name. */
async function transfer(way: 'paste' | 'drop', texts: Record<string, string>, pictures: string[] = []): Promise<void> {
  // Whoever pastes presses a key first, by which the editor learns where the caret went.
  await page.keyboard.press('Control')
  await page.$eval(
    '.ProseMirror',
    async (editor, way, texts, pictures) => {
      const data = new DataTransfer()
      for (const [type, text] of Object.entries(texts)) data.setData(type, text)
      for (const name of pictures) {
        const type = { png: 'image/png', pdf: 'application/pdf' }[name.split('.')[1]!] ?? 'image/jpeg'
        const canvas = new OffscreenCanvas(400, 60)
        canvas.getContext('2d')!.fillRect(0, 0, 200, 60)
        data.items.add(new File([await canvas.convertToBlob({ type })], name, { type }))
      }
      const { x, y } = editor.lastElementChild!.getBoundingClientRect()
      const common = { bubbles: true, cancelable: true }
      const drop = new DragEvent('drop', { ...common, dataTransfer: data, clientX: x + 5, clientY: y + 5 })
      editor.dispatchEvent(way === 'drop' ? drop : new ClipboardEvent('paste', { ...common, clipboardData: data }))
    },
    way,
    texts,
    pictures,
  )
}

const expectFile = (title: string, text: string | RegExp) =>
  eventually(async () => expect(await readFile(join(application.folder, `${title}.md`), 'utf8')).toMatch(text))
const expectText = (selector: string, text: string) =>
  eventually(async () => expect(await page.$eval(selector, element => element.textContent)).toContain(text))
const expectCount = (selector: string, count: number) =>
  eventually(async () => expect(await page.$$(`.ProseMirror ${selector}`)).toHaveLength(count))
const expectImages = (widths: number[]) =>
  eventually(async () => {
    const shown = await page.$$eval('.image-box img', images => images.map(image => image.naturalWidth && image.width))
    expect(shown).toEqual(widths)
  })

test('a page of words loads none of the libraries', async () => {
  await open('Plain')
  const loaded = await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))
  expect(loaded.filter(name => /katex|formulaRenderer|mermaid|highlightCode/i.test(name))).toEqual([])
})

test('a formula may define commands, and is given up when they multiply without end', async () => {
  await open('Commands')
  await expectCount('.katex .mathbb', 1)
  await expectCount('.katex-error', 1)
})

test('formulas are typed, entered and left with the keys', async () => {
  await writeIn('Formulas')
  await page.keyboard.type('Let $x$')
  await expectCount('.katex', 1)
  await press('ArrowLeft')
  await page.waitForSelector('.inline-source input:focus')
  await press('Escape')
  await page.locator('.formula').click()
  await page.keyboard.type('^2\n be\n$$a+b')
  await press('Control', 'Enter')
  await page.keyboard.type('end $y$')
  await press('Backspace')
  await page.keyboard.type('\n/equation')
  await page.waitForSelector('[role="option"]::-p-text(Equation)')
  await press('Enter')
  await page.waitForSelector('.block-source:focus')
  await page.keyboard.type('z')
  await press('Backspace')
  await press('Escape')
  await page.keyboard.type('$$5')
  await page.waitForSelector('.block-source:focus')
  await press('Control', 'z')
  await page.waitForSelector('.ProseMirror:focus')
  await press('Shift', 'Home')
  await press('Backspace')
  await expectFile('Formulas', /Let \$x\^2\$ be\n+\$\$\na\+b\n\$\$\n+end\s*$/)

  await page.locator('.ProseMirror p .formula').click()
  await page.waitForSelector('.inline-source input:focus')
  await page.locator('.ProseMirror ::-p-text(end)').click()
  await page.keyboard.type('of it')
  await expectFile('Formulas', /end of it\s*$/)
})

test('a diagram is made in its dialog, and its PNG holds it', async () => {
  await writeIn('Diagram')
  await page.keyboard.type('/mermaid')
  await page.waitForSelector('[role="option"]::-p-text(Mermaid)')
  await press('Enter')
  await page.waitForSelector('.cm-content:focus')
  await press('Control', 'End')
  await page.keyboard.type('A --> B[日本<br>語] --> C --> D')
  await page.waitForSelector('.mermaid-modal .diagram [id*="flowchart-D"]')
  await page.locator('[aria-label="Download the diagram"]').click()
  await page.locator('::-p-text(Download as PNG)').click()

  const { height, inkBelow } = await eventually(async () =>
    page.evaluate(
      async bytes => {
        const image = await createImageBitmap(await (await fetch(`data:image/png;base64,${bytes}`)).blob())
        const canvas = new OffscreenCanvas(image.width, image.height).getContext('2d')!
        canvas.drawImage(image, 0, 0)
        return {
          height: image.height,
          inkBelow: canvas.getImageData(0, image.height - 40, image.width, 40).data.some(Boolean),
        }
      },
      await readFile(join(application.profile, 'diagram.png'), 'base64'),
    ),
  )
  expect(height).toBeGreaterThan(300)
  expect(inkBelow).toBe(true)

  await press('Shift', 'Enter')
  await expectFile('Diagram', '```mermaid\ngraph TD\n\tA(New Diagram)\nA --> B[日本<br>語] --> C --> D\n```')

  for (const [text, close] of [
    ['%% kept\n', () => press('Escape')],
    ['not kept', () => page.locator('.mermaid-modal ::-p-text(Cancel)').click()],
  ] as const) {
    await page.waitForSelector('.ProseMirror:focus')
    await press('Shift', 'Enter')
    await page.waitForSelector('.cm-content:focus')
    await page.keyboard.type(text)
    await close()
    await page.waitForSelector('.mermaid-modal', { hidden: true })
  }
  await expectFile('Diagram', '```mermaid\n%% kept\ngraph TD')
  await expectCount('.diagram > svg', 1)

  const copied = await page.$eval('.ProseMirror', editor => {
    const clipboardData = new DataTransfer()
    editor.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true }))
    return clipboardData.getData('text/plain')
  })
  expect(copied).toContain('graph TD\n\tA(New Diagram)\nA --> B')

  await page.keyboard.type('It goes on')
  await expectFile('Diagram', /D\n```\n+It goes on\s*$/)
})

test('what is typed in the dialog of a diagram is in the page at each pause, beside what others change', async () => {
  const file = join(application.folder, 'Shared.md')
  const isInFile = (text: string) => eventually(async () => expect(await readFile(file, 'utf8')).toBe(text))
  const type = async (text: string) => {
    await page.locator('.ProseMirror .mermaid-node').click()
    await page.waitForSelector('.cm-content:focus')
    await press('Control', 'End')
    await page.keyboard.type(text)
  }
  const changeElsewhere = async (text: string, shown: string) => {
    await writeFile(file, text)
    await expectText('.ProseMirror', shown)
  }
  await open('Shared')
  await type('-->C')
  await isInFile(sharedDiagram('A', 'B-->C'))
  await changeElsewhere(sharedDiagram('A-->Elsewhere', 'B-->C'), 'Elsewhere')
  await page.keyboard.type('-->D')
  await isInFile(sharedDiagram('A-->Elsewhere', 'B-->C-->D'))
  await page.locator('.mermaid-modal ::-p-text(Cancel)').click()
  await isInFile(sharedDiagram('A-->Elsewhere', 'B'))

  await type('-->E')
  await isInFile(sharedDiagram('A-->Elsewhere', 'B-->E'))
  await changeElsewhere('First.\n\nThe very last.\n', 'very')
  await page.keyboard.type('-->F')
  await page.locator('.mermaid-modal ::-p-text(Done)').click()
  await eventually(async () => {
    const text = await readFile(file, 'utf8')
    expect(text).toContain(fenced('A-->Elsewhere', 'B-->E-->F'))
    expect(text).toContain('The very last.')
  })

  await type('-->G')
  await isInFile((await readFile(file, 'utf8')).replace('F\n', 'F-->G\n'))
  await page.keyboard.type('-->H')
  await press('Shift', 'Enter')
  await page.waitForSelector('.mermaid-modal', { hidden: true })
  await press('Control', 'z')
  await expectFile('Shared', 'B-->E-->F\n')
}, 60_000)

test('code is coloured by its language, and a video is folded by the space bar', async () => {
  await writeIn('Code')
  await page.keyboard.type('```js\nconst a = 1\n\n\n')
  await expectCount('.hljs-keyword', 1)
  await page.keyboard.type('```\ndef b(): pass\n\n\n')
  await page.locator('::-p-text(Select language)').click()
  await page.waitForSelector('input[placeholder="Search languages"]:focus')
  await page.keyboard.type('python\n')
  await expectCount('.hljs-keyword', 3)

  await page.waitForSelector('.ProseMirror:focus')
  const listing = '<table class="highlight" data-tagsearch-lang="Rust"><tr><td>fn c() {}</td></tr></table>'
  await transfer('paste', { 'text/html': listing, 'text/plain': 'fn c() {\r\n}' })
  await page.locator('.ProseMirror > p:last-child').click()
  await transfer('paste', { 'text/plain': 'https://youtu.be/abc_123' })
  await page.waitForSelector('.video-player')
  await press('ArrowLeft')
  await press('Space')
  await page.waitForSelector('.video-player', { hidden: true })
  await expectFile(
    'Code',
    /```js\nconst a = 1\n```\s+```python\ndef b\(\): pass\n```\s+```rust\nfn c\(\) \{\n\}\n```\s+!\[.*watch\?v=abc_123\)/,
  )
})

test('pasted and dropped images become files beside their page, and keep the width they are given', async () => {
  await writeIn('Photos')
  await transfer('paste', { 'text/html': '<img src="https://example.com/same.png">' }, ['image.png'])
  await transfer('drop', {}, ['one.jpg', 'two #2.jpg', 'three.jpg'])
  await expectImages([400, 400, 400, 400])

  const { x, y, width, height } = await boxOf(page, '.image-box .handle')
  await page.mouse.move(x + width / 2, y + height - 5)
  await page.mouse.down()
  await page.mouse.move(x + width / 2 - 150, y + height - 5, { steps: 3 })
  await page.mouse.up()
  await expectFile(
    'Photos',
    /\|250\]\(image%20[-\d]+%20\w{8}\.png\)\s+!\[.*\(one\.jpg\)\s+!\[.*\(two%20%232\.jpg\)\s+!\[.*\(three\.jpg\)/,
  )
  expect(await readdir(application.folder)).toEqual(expect.arrayContaining(['one.jpg', 'two #2.jpg']))
})

test('a photo that is dropped below the text or on the title goes to that end', async () => {
  await open('Plain')
  const data = { items: [], files: [join(application.profile, 'private.png')], dragOperationsMask: 1 }
  const session = await page.createCDPSession()
  for (const [place, below] of [
    ['.editor-footer', 90],
    ['.page-head .title', 10],
  ] as const) {
    const { x, y } = await boxOf(page, place)
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
      await session.send('Input.dispatchDragEvent', { type, x: x + 50, y: y + below, data })
  }
  await expectFile('Plain', /^!\[private\.png\]\(\S+\)\s+words\s+!\[private\.png\]\(private\.png\)/)
  await open('Photos')
})

test('what is dropped together with a photo is imported, or named if it is no page', async () => {
  await open('Plain')
  await Promise.all(['Dropped.md', 'paper.pdf'].map(name => writeFile(join(application.profile, name), 'a')))
  const session = await page.createCDPSession()
  async function drop(place: string, ...names: string[]): Promise<string> {
    const data = { items: [], files: names.map(name => join(application.profile, name)), dragOperationsMask: 1 }
    const { x, y } = await boxOf(page, place)
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
      await session.send('Input.dispatchDragEvent', { type, x: x + 20, y: y + 10, data })
    const modal = await page.waitForSelector('[role="dialog"]')
    const text = await modal!.evaluate(element => element.textContent)
    await page.keyboard.press('Escape')
    await page.waitForFunction(() => !document.querySelector('[role="dialog"]'))
    return text
  }
  const named = await drop('.ProseMirror p', 'private.png', 'Dropped.md', 'paper.pdf')
  expect([named.includes('paper.pdf'), named.includes('private.png')]).toEqual([true, false])
  expect(await readFile(join(application.folder, 'Dropped.md'), 'utf8')).toBe('a')
  await transfer('paste', {}, ['receipt.pdf'])
  await page.waitForFunction(() => document.querySelector('[role="dialog"]')?.textContent.includes('receipt.pdf'))
  await page.keyboard.press('Escape')
  await page.waitForFunction(() => !document.querySelector('[role="dialog"]'))
  expect(await drop('[role="tree"]', 'private.png')).toContain('private.png')
  await open('Photos')
})

test('all of it is there after a restart, also an image that was still being stored', async () => {
  await page.evaluate(() => {
    const { Attachment } = window.devicedriver!
    const { create } = Attachment
    Attachment.create = async file => {
      await new Promise(resolve => setTimeout(resolve, 2000))
      return create(file)
    }
  })
  await page.locator('.ProseMirror > p:last-child').click()
  await page.keyboard.type('\n'.repeat(9))
  await transfer('paste', {}, ['late.png'])
  await expectImages([250, 400, 400, 400, 400])
  const scrollBy = (distance: number) =>
    page.$eval(
      '#editor-wrapper',
      async (scroller, distance) => {
        scroller.scrollBy(0, distance)
        // The application hears of it in the next frame.
        await new Promise(requestAnimationFrame)
        return scroller.scrollTop
      },
      distance,
    )
  const place = await scrollBy(200)
  expect(place).toBeGreaterThan(0)
  await application.restart()
  page = application.page
  await exposeServices(page)
  await expectImages([250, 400, 400, 400, 400])
  expect(await scrollBy(0)).toBe(place)
  await open('Formulas')
  await expectCount('.katex', 2)
  await open('Diagram')
  await expectCount('.diagram > svg', 1)
  await open('Code')
  await expectCount('.hljs-keyword', 4)
  await expectCount('.video [aria-expanded="false"]', 1)
}, 60_000)

test('notes of another program show the images of their folder, and none from outside', async () => {
  await open('Notes')
  await expectImages([300, 300, 300])
  await expectCount('.missing', 1)
})

test('a file that is no picture is a link where a page embeds or names it, and its text stays', async () => {
  await open('Others')
  await expectCount('.file-link', 5)
  const words = await page.$$eval('.file-link', links => links.map(({ textContent }) => textContent))
  expect(words).toEqual(['The paper', 'scan', 'talk.wav', 'Bill #1.pdf', 'it'])
  for (const link of await page.$$('.file-link')) await link.click()
  const names = ['Bill #1.pdf', 'paper.pdf', 'paper.pdf', 'paper.pdf', 'talk.wav']
  const paths = names.map(name => join(application.folder, 'art', name))
  await eventually(() => expect(openedAddresses.toSorted()).toEqual(paths))
  openedAddresses.length = 0
  await page.$eval('.ProseMirror', element => {
    ;(element as unknown as { editor: Editor }).editor.commands.insertContentAt(0, '<p>new</p>')
  })
  await expectFile('Others', /^new/)
  expect(await readFile(join(application.folder, 'Others.md'), 'utf8')).toContain(others)
})

test('a page that is exported takes the images in its lines along', async () => {
  await open('Badges')
  await page.evaluate(async () => {
    const { entities, utils } = window.services
    await utils.page.exportMarkdown(entities.page.list().find(({ title }) => title === 'Badges'))
  })
  const exported = await readFile(join(application.profile, 'Badges.md'), 'utf8')
  const expected = badges.replace('![[bay #1.png]]', '![](png)').replace('art/drawing.svg', 'svg+xml')
  expect(exported.replace(/data:image\/([\w+]+);base64,[\w+/=]+/g, '$1').trim()).toBe(expected)
})

test('images in a line are shown there, and are text where the caret is', async () => {
  await open('Badges')
  await eventually(async () => {
    const shown = await page.$$eval('.text-picture img', images => images.map(image => image.naturalWidth))
    expect(shown).toEqual([40, 300])
  })
  await page.locator('a.text-picture').click()
  await eventually(() => expect(openedAddresses).toEqual(['https://example.com/runs']))

  await page.locator('li .text-picture img').click()
  await expectCount('li .text-picture', 1)
  await page.keyboard.type(' here')
  await expectCount('li .text-picture', 2)
  await expectFile('Badges', badges.replace('.png]]', '.png]] here'))

  const pasted = '[![a](art/drawing.svg)](https://example.com)'
  await press('Control', 'End')
  await transfer('paste', { 'text/plain': `\n${pasted}\n![b](art/c.png) ![d](art/e.png)` })
  await expectFile('Badges', `${pasted}\n![b](art/c.png)\n![d](art/e.png)`)
})

test('an image that could not be stored leaves its page, also when another one is shown by then', async () => {
  const isHeld = () =>
    page.evaluate(() => {
      const plain = window.services.entities.page.list().find(({ title }) => title === 'Plain')
      return plain?.content?.includes('lost.png')
    })
  await writeIn('Plain')
  await page.evaluate(() => {
    window.devicedriver!.Attachment.create = () =>
      new Promise(fail => addEventListener('full-disk', () => fail({ failure: { code: 'ENOSPC' } } as never)))
  })
  await transfer('paste', {}, ['lost.png'])
  await eventually(async () => expect(await isHeld()).toBe(true))
  await open('Badges')
  await page.evaluate(() => dispatchEvent(new Event('full-disk')))
  await eventually(async () => expect(await isHeld()).toBe(false))
})

test('what is wrong shows its error, what is hostile runs nothing, and opening changes no file', async () => {
  // The browser's own guard would hide it if something got through.
  await page.setBypassCSP(true)
  await page.reload()
  await exposeServices(page)
  // What is opened before the last page is back would give way to it.
  await page.waitForSelector('.ProseMirror')
  await open('Plain')
  const changedAt = () =>
    page.evaluate(() => window.services.entities.page.list().find(({ title }) => title === 'Hostile')!.updatedAt)
  const before = await changedAt()
  await open('Hostile')
  await expectCount('.display .katex-error', 1)
  await expectCount('.mermaid-wrapper--error', 1)
  await expectCount('.diagram > svg', 1)
  await page.waitForFunction(() => document.querySelector<HTMLImageElement>('.image-box img')?.naturalWidth)
  await expectCount(':is(.formula, .diagram) :is(img, script, foreignObject, [*|href^="javascript"])', 0)
  expect(await page.evaluate(() => 'ran' in window)).toBe(false)
  expect(await readFile(join(application.folder, 'Hostile.md'), 'utf8')).toBe(hostile)
  expect(await changedAt()).toEqual(before)
}, 60_000)

test('a page that is left with a picture selected leaves no listener behind, which would keep its text in memory', async () => {
  const client = await page.createCDPSession()
  async function countListeners(): Promise<number> {
    const { result } = await client.send('Runtime.evaluate', { expression: 'document' })
    const { listeners } = await client.send('DOMDebugger.getEventListeners', { objectId: result.objectId! })
    return listeners.filter(({ type }) => type === 'selectionchange').length
  }
  // The last test's page is gone only when another one has been opened since.
  for (const title of ['Plain', 'Notes', 'Plain']) await open(title)
  const before = await countListeners()
  for (let visit = 1; visit <= 3; visit++) {
    await open('Notes')
    await page.locator('.ProseMirror img').click()
    await page.waitForSelector('.ProseMirror-hideselection')
    await open('Plain')
  }
  expect(await countListeners()).toBe(before)
  await client.detach()
})
