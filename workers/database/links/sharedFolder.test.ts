/*
 * Takes a random walk through one vault folder, changing it partly through the application and
 * partly straight on disk, and then checks that links and pictures still lead where they should.
 * `step` chooses one action among those possible at that moment, journals it and lets the
 * application catch up, and the test restarts the application at intervals. At the end
 * `findFaults` compares pages, image records and files, and is repeated until it finds nothing or
 * time runs out. The sets that the walk fills on its way decide which dead references are excused
 * and which losses are reported.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync } from 'node:fs'
import { basename, dirname, join, relative } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { TestVault } from '../../../host/files/TestVault'
import { findAddressedFile, findWrittenReferences, type WrittenReference } from '@/shared/pageHtml/patterns'
import { FolderApplication } from '../../../tests/harness/FolderApplication'

/**
 * Both can be set from outside, to walk further or along another way. A seed fixes the random
 * numbers, but what they select also depends on the pages and files present at each step.
 */
const steps = Number(process.env.VELNOR_WALK_STEPS ?? 30)
const seed = Number(process.env.VELNOR_WALK_SEED ?? 1)
/**
 * With 30 steps the application restarts after steps 15 and 30, so the final check then meets a
 * freshly opened one.
 */
const restartsAfter = 15

/** The ways to name a picture, `name` by the way `path` to its file. */
const forms: ((name: string, path: string) => string)[] = [
  (name, path) => `![${name}](${path})\n`,
  (name, path) => `- see ![${name}](${path})\n`,
  (name, path) => `![${name}][p]\n\n[p]: ${path}\n`,
  (_name, path) => `a <img src="${path}"> b\n`,
  (_name, path) => `<table><tr><td>\n<img width="40" src="${path}">\n</td></tr></table>\n`,
  (_name, path) => `[text](${path})\n`,
  (name, path) => `[![${name}](${path})](https://a.example)\n`,
  name => `![[${name}.png]]\n`,
  name => `- ![[${name}.png#x|300]]\n`,
  name => `[[${name}.png]]\n`,
]

type Fields = { id: string; [field: string]: unknown }
type WalkedPage = Awaited<ReturnType<FolderApplication['pages']>>[number]

/**
 * A person and other programs at work in one folder. Each page and picture has a name that no other has, and a picture
 * holds its name, so that whoever shows another one is found out.
 */
class Walk {
  /**
   * Set by the test after construction and replaced at each restart, so methods have to read it
   * anew and must not hold on to it.
   */
  application!: FolderApplication
  readonly journal: string[] = []
  /** Whoever moves files there has the addresses in them in hand, which this program has not. */
  private readonly movedByOthers = new Set<string>()
  /** Named by a page before they were there, which may have been somewhere else. */
  private readonly foreseen = new Set<string>()
  /**
   * File names of the pictures that had to survive the latest deletion of a folder. `noteNamed`
   * replaces the whole set.
   */
  private named = new Set<string>()
  /**
   * Messages, not file names. As a set it holds a loss once, however often it is noticed, and
   * nothing takes a message out again.
   */
  private readonly lost = new Set<string>()
  private count = 0
  private state: number

  constructor(
    private readonly disk: TestVault,
    start: number,
  ) {
    this.state = start
  }

  /**
   * This is the generator known as mulberry32. `Math.imul` and `| 0` keep the numbers within 32
   * bits, and `>>> 0` drops the sign, so the division gives at least 0 and less than 1.
   */
  private random(): number {
    this.state = (this.state + 0x6d2b79f5) | 0
    let mixed = Math.imul(this.state ^ (this.state >>> 15), 1 | this.state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }

  /**
   * An empty list gives `undefined`, but still uses up one random number.
   */
  private pick<Item>(items: readonly Item[]): Item | undefined {
    return items[Math.floor(this.random() * items.length)]
  }

  private save(table: string, fields: Fields): Promise<unknown> {
    return this.application.window.save(this.disk.id, table, fields)
  }

  private files(ending: string): string[] {
    return this.disk.files().filter(path => path.endsWith(ending) && !path.startsWith('.'))
  }

  /**
   * Paths are relative to the vault, and the empty one is the vault itself. The list is therefore
   * not empty, which the `!` in `step` relies on.
   */
  private directories(): string[] {
    const entries = readdirSync(this.disk.path, { recursive: true, withFileTypes: true })
    const found = entries.filter(entry => entry.isDirectory())
    return ['', ...found.map(entry => relative(this.disk.path, join(entry.parentPath, entry.name)))].filter(
      path => !path.startsWith('.') && !path.startsWith('My Day'),
    )
  }

  /** What is made of it, or called otherwise, still has the text that was moved. */
  private passOn(former: string, name: string): void {
    // If others moved `Page3.md` and it is now called `Page7`, then `Page7.md` is excused as well.
    if (this.movedByOthers.has(`${former}.md`)) this.movedByOthers.add(`${name}.md`)
  }

  async step(): Promise<void> {
    // Goes into the names made in this step, which keeps them apart from those of other steps.
    const number = ++this.count
    const pages = (await this.application.pages()).filter(({ archived }) => !archived)
    const folders = await this.application.folders()
    // The draws are independent, so `page` and `other` may be the same page, and `folder` may be
    // its own `parent`.
    const [page, other, folder, parent] = [this.pick(pages), this.pick(pages), this.pick(folders), this.pick(folders)]
    const [directory, target] = [this.pick(this.directories())!, this.pick(this.directories())!]
    const [file, picture] = [this.pick(this.files('.md')), this.pick(this.files('.png'))]
    // Of pages and pictures that are still to come, too.
    const [nextPage, nextPicture] = [`Page${number + 1 + Math.floor(this.random() * 4)}`, `pic${number + 2}`]
    const inside = (name: string) => join(directory, name)
    // Addresses count from the directory that the new page is written to: from `Folder 5`, the
    // picture `Folder 2/pic3.png` is `../Folder%202/pic3.png`.
    const pathTo = (path: string) => relative(directory, path).replaceAll(' ', '%20')

    // An entry is falsy when something it needs is not there, and is then left out of the choice
    // below. The deletions also drop out about half the time, which makes them rarer than other
    // actions.
    const actions: Record<string, (() => unknown) | false | '' | undefined> = {
      'person makes a page': () =>
        this.save('documents', {
          id: crypto.randomUUID(),
          title: `Page${number}`,
          projectId: folder?.id ?? null,
          content: `<p>[[${nextPage}]]</p>${page ? `<p><inline-document-link id="${page.id}" title="${page.title}"></inline-document-link></p>` : ''}`,
        }),
      'person pastes a picture': page && (() => this.paste(page, `pic${number}`)),
      'person copies a text':
        page && other && (() => this.save('documents', { id: page.id, content: page.content + other.content })),
      'person renames a page':
        page &&
        (() => {
          this.passOn(page.title, `Page${number}`)
          return this.save('documents', { id: page.id, title: `Page${number}` })
        }),
      'person moves a page': page && (() => this.save('documents', { id: page.id, projectId: folder?.id ?? null })),
      'person deletes a page': page && this.random() < 0.5 && (() => this.remove('documents', page.id)),
      'person makes a folder': () =>
        this.save('projects', {
          id: crypto.randomUUID(),
          name: `Folder ${number}`,
          type: 'folder',
          parentId: folder?.id ?? null,
        }),
      'person renames a folder': folder && (() => this.save('projects', { id: folder.id, name: `Folder ${number}` })),
      'person moves a folder':
        folder &&
        parent &&
        (() => {
          // A folder cannot go into itself or into one below it, so it goes to the top instead.
          // The slashes make a folder count as inside itself, and keep `Folder 1` from matching
          // `Folder 12`.
          const isInside = `${parent.filepath}/`.startsWith(`${folder.filepath}/`)
          return this.save('projects', { id: folder.id, parentId: isInside ? null : parent.id })
        }),
      'person deletes a folder':
        folder &&
        this.random() < 0.5 &&
        (() => {
          // Has to come before the removal, while the pictures still lie where the pages say.
          this.noteNamed(pages, `${folder.filepath}/`)
          return this.remove('projects', folder.id)
        }),
      'others write a page': () => {
        // A page written in step 5 names `pic7.png`, which can come into being in step 7 at the
        // earliest, and perhaps in another folder.
        this.foreseen.add(`${nextPicture}.png`)
        const known = picture && this.pick(forms)!(basename(picture, '.png'), pathTo(picture))
        const header = picture && this.random() < 0.3 ? `---\ncover: ${pathTo(picture)}\n---\n` : ''
        // The title is written in lower case, so `[[page8]]` has to find `Page8`.
        const awaited = `[[${nextPage.toLowerCase()}]]\n\n![${nextPicture}](${nextPicture}.png)\n`
        this.disk.put(inside(`Page${number}.md`), `${header}${known ?? ''}\n${awaited}`)
      },
      'others bring a picture': () => this.disk.put(inside(`pic${number}.png`), `pic${number}`),
      'others copy a page':
        file &&
        (async () => {
          this.passOn(basename(file, '.md'), `Page${number}`)
          // What was moved a moment ago still has its former addresses.
          await wait(1000)
          const text = existsSync(this.disk.in(file)) && this.disk.read(file)
          // The copy lies beside its source, so that relative addresses mean the same in both.
          if (text) this.disk.put(join(dirname(file), `Page${number}.md`), text)
        }),
      'others move a page': file && (() => this.moveOutside(file, join(target, basename(file)))),
      'others move a folder':
        directory &&
        !target.startsWith(directory) &&
        (() => this.moveOutside(directory, join(target, basename(directory)))),
    }
    const [name, action] = this.pick(Object.entries(actions).filter(([, work]) => work))!
    // Holds everything that was drawn, including what the chosen action does not use.
    this.journal.push(
      `${number}. ${name} (${page?.title}, ${other?.title}, ${folder?.name}, ${directory}, ${target}, ${file}, ${picture})`,
    )
    if (action) await action()
    await wait(this.random() * 400)
    await this.application.follow()
  }

  private async paste({ id: pageId, title, content }: WalkedPage, name: string): Promise<void> {
    const id = crypto.randomUUID()
    // Its page may be on its way to another folder, where nobody here has heard of it yet: the picture goes after it.
    if (this.movedByOthers.has(`${title}.md`)) this.movedByOthers.add(`${name}.png`)
    // The picture is saved before the page that shows it by its id. Its data is its own name,
    // which `findFaults` later reads back from the file.
    await this.save('images', { id, entityId: pageId, name: `${name}.png`, ext: 'png', data: btoa(name) })
    await this.save('documents', {
      id: pageId,
      content: `${content}<image-component id="${id}" alt="${name}"></image-component>`,
    })
  }

  private remove(table: string, id: string): Promise<unknown> {
    return this.application.window.ask('database delete', { table, payload: { vaultId: this.disk.id, entity: { id } } })
  }

  /**
   * Does nothing if the target is taken, which includes a move to the same place, or if the source
   * has gone in the meantime.
   */
  private moveOutside(from: string, to: string): void {
    if (existsSync(this.disk.in(to)) || !existsSync(this.disk.in(from))) return
    // The names have to be gathered before the rename, since afterwards no path begins with
    // `from`. For a folder this covers every file below it.
    for (const file of this.disk.files().filter(path => path === from || path.startsWith(`${from}/`)))
      this.movedByOthers.add(basename(file))
    mkdirSync(dirname(this.disk.in(to)), { recursive: true })
    renameSync(this.disk.in(from), this.disk.in(to))
  }

  /** Pictures that a page elsewhere names have to stay when this folder is deleted. */
  private noteNamed(pages: WalkedPage[], folder: string): void {
    // Checks the pictures of the previous deletion first, because `named` is replaced below.
    this.noteLost()
    const staying = pages.filter(({ filepath }) => filepath && !filepath.startsWith(folder))
    const named = staying.flatMap(({ filepath, mdContent = '' }) =>
      listNamed(mdContent).flatMap(
        ({ by, target }) => (by === 'address' ? findAddressedFile(target, filepath!) : null) ?? [],
      ),
    )
    // Reduced to file names, because a picture that stays may come to lie in another folder. A
    // picture that was already missing cannot get lost, so it is left out.
    this.named = new Set(named.filter(file => file.endsWith('.png') && existsSync(file)).map(file => basename(file)))
  }

  private noteLost(): void {
    const present = new Set(this.files('.png').map(path => basename(path)))
    for (const name of this.named) if (!present.has(name)) this.lost.add(`${name} is gone, although a page named it`)
  }

  /** What does not work, here or for a plain reader of markdown. */
  async findFaults(): Promise<string[]> {
    const pages = await this.application.pages()
    // Covers the last folder deletion too, after which no other `noteNamed` may have looked.
    this.noteLost()
    const images = new Map((await this.application.window.list(this.disk.id, 'images')).map(image => [image.id, image]))
    const titles = new Set(pages.flatMap(({ title, archived }) => (archived ? [] : title.toLowerCase())))
    const pictures = new Map(this.files('.png').map(path => [basename(path, '.png'), path]))

    const faults = pages.flatMap(({ title, content, filepath }) => {
      const path = relative(this.disk.path, filepath ?? '')
      if (!existsSync(filepath ?? '')) return `${title} has no file`
      const markdown = readFileSync(filepath!, 'utf8')
      // The file behind an image must hold the name that the page gives it. A page that shows
      // `pic4` from a file containing `pic5` is a fault, and so is an id without an image record.
      const shown = [...content.matchAll(/<image-component id="([^"]+)" alt="(\w+)/g)].flatMap(([, id, name]) => {
        const file = String(images.get(id!)?.filepath)
        return existsSync(file) && readFileSync(file, 'utf8') === name ? [] : `${title} does not show ${name}: ${file}`
      })
      // Looks for references that remained plain text in the page although their target exists by
      // now. Those whose target is still missing are right to be text.
      const dead = [...content.matchAll(/\[\[(\w+)\]\]|<img [^>]*src="([^"]+)/g)].flatMap(([text, name, src]) => {
        // Who copies the text of a link just before it comes alive has a text.
        const isThere = name
          ? titles.has(name.toLowerCase()) && markdown.includes(text)
          : existsSync(join(dirname(filepath!), src!))
        return isThere ? `${title} shows ${text} as text` : []
      })
      // Reads the file as another program would, without the image records: an address is resolved
      // from the place of the page, a bare name by looking for the picture in the whole vault.
      const unread = listNamed(markdown).flatMap(({ by, target }) => {
        const name = basename(target, '.png')
        const file = by === 'address' ? findAddressedFile(target, path, '') : pictures.get(name)
        const isRight = existsSync(this.disk.in(file ?? '')) && this.disk.read(file!) === name
        // Excused are pages and pictures that others moved, and pictures that were named before
        // they existed.
        const isExempt =
          this.movedByOthers.has(basename(path)) || this.movedByOthers.has(`${name}.png`) || this.foreseen.has(target)
        // A dead reference counts only if the picture lies somewhere in the vault and the page has
        // it as an image.
        return isRight || isExempt || !pictures.has(name) || !isShown(content, name)
          ? []
          : `${path}: ${target} leads nowhere, it is at ${pictures.get(name)}`
      })
      return [...shown, ...dead, ...unread]
    })
    return [...this.lost, ...faults]
  }
}

/** What a plain reader finds in a file. */
function listNamed(markdown: string): Pick<WrittenReference, 'by' | 'target'>[] {
  // Finds `cover:` at the start of any line, as the `m` flag does not limit it to the header.
  const covers = [...markdown.matchAll(/^cover: (.+)$/gm)].map(([, target = '']) => ({
    by: 'address' as const,
    target,
  }))
  return [...covers, ...findWrittenReferences(markdown)].filter(
    ({ by, target }) => by !== 'label' && target.endsWith('.png'),
  )
}

/** A picture that came to lie elsewhere than the text says is none of the page's. */
function isShown(content: string, name: string): boolean {
  // The quotation marks around the name keep `pic1` from matching `pic12`.
  return new RegExp(`<image-component [^<>]*alt="${name}"`).test(content)
}

test(
  'links and pictures work here and for other programs, whoever makes, moves and removes what they lead to',
  async () => {
    const disk = new TestVault()
    const walk = new Walk(disk, seed)
    walk.application = await FolderApplication.open(disk)
    const { vault } = walk.application
    try {
      await walk.application.window.ask('database load new vault', { payload: { vaultId: disk.id } })
      await disk.watch()
      for (let step = 1; step <= steps; step++) {
        await walk.step()
        // The remainder is 0 only at every fifteenth step, and all others go on without a restart.
        if (step % restartsAfter) continue
        await walk.application.window.kill()
        walk.journal.push('restart')
        // Opens the same disk with the vault as it was first loaded, so that the new application
        // goes on where the former one stopped.
        walk.application = await FolderApplication.open(disk, vault)
        await walk.application.window.ask('database load vault changes', { payload: vault })
      }
      await vi.waitFor(
        async () => {
          await walk.application.follow()
          // The journal is the message of a failure, so that the steps that led to it can be read.
          expect(await walk.findFaults(), walk.journal.join('\n')).toEqual([])
        },
        { timeout: 30_000, interval: 1000 },
      )
    } finally {
      // Reads the field at this moment, so it stops the application of the latest restart, also
      // when a check has failed.
      await walk.application.window.kill()
      await disk.close()
    }
  },
  60_000 + steps * 2000,
)
