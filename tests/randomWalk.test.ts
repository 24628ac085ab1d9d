import { appendFile, mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { difference } from 'lodash-es'
import type { Editor } from '@tiptap/core'
import type { KeyInput } from 'puppeteer-core'
import { expect, onTestFailed, onTestFinished, test } from 'vitest'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { startApplication } from './harness/startApplication'

/** `VELNOR_WALK_STEPS=800` for the long walk, and another `VELNOR_WALK_SEED` for another one. */
const steps = Number(process.env['VELNOR_WALK_STEPS'] ?? 40)
const seed = Number(process.env['VELNOR_WALK_SEED'] ?? 1)

/** The same walk for the same seed. */
function createChance(state: number) {
  return (below: number): number => {
    state = (state * 48271) % 2147483647
    return state % below
  }
}

/** A folder that takes a while to be imported, on a slow machine minutes. */
const others = Object.fromEntries(
  Array.from({ length: 1500 }, (_, at) => [`Old/${at % 40}/Note ${at}.md`, `old ${at}`]),
)

test.each([
  { name: 'through pages, folders and tabs', others: {}, closes: false },
  { name: 'that begins during a first import, with closings at any moment', others, closes: true },
])(
  `nothing that was written is lost on a walk of ${steps} steps $name`,
  { timeout: 120_000 + steps * 6000 },
  async ({ others, closes }) => {
    const application = await startApplication({ files: { 'A.md': 'a', 'B.md': 'b', 'In/C.md': 'c', ...others } })
    onTestFinished(() => application.remove())
    const { folder } = application
    let { page } = application
    await openFirstVault(page)
    await exposeServices(page)
    await page.waitForFunction(() => window.services.entities.page.list().length >= 3)

    const chance = createChance(seed)
    const sample = <Item>(items: readonly Item[]) => items[chance(items.length || 1)]!
    const log: string[] = []
    onTestFailed(() => console.log(log.join('\n')))
    let written: string[] = []
    let words = 0
    /** A few words that are replaced or undone are no version, so they are not looked for in the end. */
    const newWord = () => `word${words++}x`
    const newWords = () => {
      const stretch = Array.from({ length: 40 }, newWord)
      written.push(...stretch)
      return stretch.join(' ')
    }
    /** What each step did, and which words and pages went or came back with it. */
    const note = (text: string) => void log.push(`${log.pop()} ${text}`)
    let present: string[] = []
    const noteChanges = async () => {
      const before = present
      present = await page.evaluate(() => {
        const pages = window.services.entities.page.list()
        const text = pages.map(({ content, title }) => `${title} ${content}`).join(' ')
        return [...new Set(text.match(/word\d+x/g)), ...pages.map(({ id }) => id)]
      })
      const [gone, come] = [difference(before, present), difference(present, before)]
      if (gone.length) note(`- ${gone.join(' ')}`)
      if (come.length) note(`+ ${come.join(' ')}`)
    }
    const press = async (...strokes: string[]) => {
      for (const stroke of strokes) {
        const keys = stroke.split('+') as KeyInput[]
        for (const key of keys) await page.keyboard.down(key)
        for (const key of keys.toReversed()) await page.keyboard.up(key)
      }
    }
    const listOpenPages = () =>
      page.evaluate(() =>
        window.services.entities.page
          .list()
          .filter(({ archived, template, dailyDoc }) => !archived && !template && !dailyDoc)
          .map(({ id }) => id),
      )
    const listFolders = () => page.evaluate(() => window.services.entities.folder.list().map(({ id }) => id))
    const look = (id: string | undefined) =>
      page.evaluate(async id => {
        const { tabs } = window.services
        if (id) await tabs.openTab(tabs.createNewTabObject(id, 'document'))
      }, id)
    const entered = new Set<string | undefined>()
    /** Goes to the end of some page's text. */
    const enter = async (): Promise<void> => {
      const id = sample(await listOpenPages())
      note(`in ${id}`)
      entered.add(id)
      await look(id)
      await page.waitForFunction(
        id => {
          const text = document.querySelector<HTMLElement>('.tab-group.active .ProseMirror')
          if (!text?.isContentEditable || window.services.tabs.activeTab()?.entityId !== id) return false
          text.focus()
          return true
        },
        {},
        id,
      )
      await press('Control+End')
    }
    /** The first words by keys, which take their time, and the many that make a text long at once. */
    const writeWords = async () => {
      await page.keyboard.type(`${newWord()} ${newWord()} `)
      await page.keyboard.sendCharacter(newWords())
    }

    const embeds: ((word: string) => string)[] = [
      word => `so <inline-katex-component expression="${word}^b${word}"></inline-katex-component>`,
      word => `see <inline-document-link id="none" oc="|${word}" title="Plan"></inline-document-link>`,
      word => `<img src="https://example.invalid/a.png" alt="${word}">`,
      word => `<mermaid-component expression="graph TD\\n${word} --&gt; b"></mermaid-component>`,
      word => `<ul><li><div data-type="taskItemContent" start="date:1735689600000">${word} b${word}</div></li></ul>`,
    ]

    const walk: Record<string, () => Promise<unknown>> = {
      async write() {
        await enter()
        await press('Enter')
        await writeWords()
        await page.keyboard.type(`\n${sample(['', '[] ', '- ', '# '])}`)
        await writeWords()
        await page.keyboard.type(' #label')
      },
      async paste() {
        await enter()
        const text = `${newWords()}\n`
        await page.evaluate(text => document.execCommand('insertText', false, text), text)
      },
      async embed() {
        await enter()
        await press('Enter')
        const html = sample(embeds)(newWord())
        await page.evaluate(html => {
          const text = document.querySelector('.tab-group.active .ProseMirror') as unknown as { editor: Editor }
          text.editor.commands.insertContent(html)
        }, html)
      },
      async noteDown() {
        await enter()
        await press('Enter')
        await page.keyboard.sendCharacter(`${newWord()} ${newWord()}`)
      },
      async replaceAll() {
        await enter()
        await press('Control+a')
        await page.keyboard.type('y')
      },
      async undo() {
        await enter()
        for (let count = 1 + chance(4); count > 0; count--) await press('Control+z')
      },
      async redo() {
        await enter()
        for (let count = 1 + chance(3); count > 0; count--) await press('Control+y')
      },
      async selectionToPage() {
        await enter()
        await press('Shift+Home', 'Alt+d')
      },
      lookElsewhere: async () => look(sample(await listOpenPages())),
      async split() {
        const id = sample(await listOpenPages())
        await page.evaluate(async id => {
          const { tabs } = window.services
          if (id) await tabs.splitRight(tabs.createNewTabObject(id, 'document'))
        }, id)
      },
      closeTab: () =>
        page.evaluate(() => {
          const { tabs } = window.services
          const tab = tabs.activeTab()
          const group = tab && document.querySelector<HTMLElement>('.tab-group.active [data-group-id]')
          return group && tabs.closeTab(tab, group.dataset['groupId']!)
        }),
      back: () => page.evaluate(() => window.services.tabs.historyBackward()),
      forward: () => page.evaluate(() => window.services.tabs.historyForward()),
      newPage: () =>
        page.evaluate(async word => {
          await window.services.entities.page.create({ title: `Page ${word}`, content: `<p>${word}</p>` })
        }, newWord()),
      newFolder: () =>
        page.evaluate(word => window.services.entities.folder.newFolder({ name: word }), `f${log.length}`),
      async moveToFolder() {
        const id = sample(await listOpenPages())
        const projectId = sample([null, ...(await listFolders())])
        await page.evaluate(
          async (id, projectId) => {
            if (id) await window.services.entities.page.update({ id, projectId })
          },
          id,
          projectId,
        )
      },
      async archiveFolder() {
        const folders = await listFolders()
        if (folders.length <= 3) return
        await page.evaluate(id => window.services.entities.folder.archive(id), sample(folders))
      },
      async archive() {
        const open = await listOpenPages()
        await page.evaluate(
          async id => {
            if (id) await window.services.utils.page.archivePage({ id })
          },
          open.length > 3 ? sample(open) : undefined,
        )
      },
      restore: () =>
        page.evaluate(async () => {
          const archived = window.services.entities.page.list().find(({ archived }) => archived)
          if (archived) await window.services.utils.page.restorePage(archived)
        }),
      template: () =>
        page.evaluate(async () => {
          const { entities, utils } = window.services
          const { id } = window.services.tabs.activeTab() ?? {}
          const shown = entities.page.byId(window.services.tabs.activeTab()?.entityId ?? '')
          if (id && shown) await utils.page.templateFromPage(shown)
        }),
      async otherProgram() {
        await mkdir(folder, { recursive: true })
        await appendFile(join(folder, sample(['A.md', 'B.md'])), `\n\n${newWord()}\n`)
      },
    }
    const often = ['write', 'write', 'embed', 'embed', 'paste', 'replaceAll', 'undo', 'undo', 'redo', 'lookElsewhere']

    /** What was to be seen when the window was told to close has to be there after the next start. */
    const closeDuring = async (work: () => Promise<unknown>) => {
      const before = written.length
      const step = work()
      step.catch(() => {})
      await wait(chance(2000))
      const seen = await page.evaluate(() => [...(document.body.innerHTML.match(/word\d+x/g) ?? [])])
      note(`closed with ${seen.at(-1)}`)
      await application.quit()
      await step.catch(() => {})
      written = written.filter((word, at) => at < before || seen.includes(word))
      await application.start()
      page = application.page
      await page.waitForSelector('.tabs-content')
      await exposeServices(page)
      await page.waitForFunction(() => window.services.entities.page.list().length > 0)
    }

    for (let step = 0; step < steps; step++) {
      const name = sample([...Object.keys(walk), ...often])
      log.push(`${step} ${name}`)
      if (closes && chance(6) === 0) await closeDuring(walk[name]!)
      else await walk[name]!()
      await noteChanges()
    }

    // What was undone can be redone in a page for as long as it is shown.
    await page.evaluate(() => window.services.tabs.closeTabsByFilter(() => true))
    const findLost = () =>
      page.evaluate(
        async (written, entered) => {
          const { entities, workers } = window.services
          const { version } = entities
          const { id: vaultId } = (await workers.database.Vaults.list(''))[0]!
          const pages = await workers.database.Documents.list(vaultId)
          const changed = pages.filter(({ id, title }) => entered.includes(id) || !title.startsWith('Note'))
          const versions = (await Promise.all(changed.map(({ id }) => version.getVersions(id)))).flat()
          const texts = [
            ...pages.map(({ content, title }) => `${title} ${content}`),
            ...versions.map(({ content }) => content.content),
          ]
          const kept = new Set(texts.join(' ').match(/word\d+x/g))
          return written.filter(word => !kept.has(word))
        },
        written,
        [...entered],
      )
    await eventually(async () => expect(await findLost()).toEqual([]))
  },
)
