import { appendFileSync, existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { countBy, sample } from 'lodash-es'
import { collectContentIds, referencePatterns } from '@/shared/pageHtml/patterns'
import type { Folder } from '@/shared/records'
import { subtreeOf } from '../../workers/database/repositories/folderTree'
import type { Device, Row } from './Device'

const wordPattern = /word\d+x/g

/**
 * Write, draw, rename, move and delete on two devices whose folders another program mirrors, and use a text editor and a
 * camera in the folders themselves. Many pages have one name, and would be one file to such a program.
 */
export class MirroredPeople {
  /** The page of each word. */
  private readonly words = new Map<string, string>()
  /** Written in files. */
  private readonly outsideWords = new Set<string>()
  private readonly deletedIds = new Set<string>()
  /** Each shows its own word. */
  private readonly pictures = new Set<string>()
  /** A page can be there twice for a while: one of its ids by the other. */
  private readonly sameIds = new Map<string, string>()
  private count = 0

  async act(device: Device): Promise<void> {
    const [pages, folders, pictures] = (await Promise.all(
      ['documents', 'projects', 'images'].map(table => device.list(table)),
    )) as [Row[], Row[], Row[]]
    for (const page of pages) this.unite(page)
    const [page, folder, picture] = [sample(pages), sample(folders), sample(pictures)]
    const ordinary = page && !page['dailyDoc'] ? page : undefined
    const day = `2026-03-0${1 + Math.floor(Math.random() * 3)}`
    const dayPage = pages.find(({ dailyDoc }) => dailyDoc === day)
    const projectId = sample([folder?.id, null]) ?? null
    const id = crypto.randomUUID()
    const inside = subtreeOf(folder?.id ?? '', folders as unknown as Folder[])
    const outside = folders.flatMap(({ id }) => (inside.has(id) ? [] : id))

    const steps: [share: number, step: () => unknown][] = [
      [0.14, () => this.write(device, { id, title: this.name(), projectId })],
      [0.06, () => this.write(device, dayPage ?? { id, title: day, dailyDoc: day })],
      [0.03, () => this.append(dayPage ?? { id, filepath: join(device.folder, 'My Day', `${day}.md`) }, true)],
      [0.1, () => page && this.write(device, page)],
      [0.05, () => page && this.append(page)],
      [0.12, () => page && this.draw(device, page)],
      [0.1, () => page && this.photograph(page)],
      [0.1, () => picture && device.save('images', { id: picture.id, name: this.word() })],
      [0.08, () => ordinary && device.save('documents', { id: ordinary.id, title: this.name() })],
      [0.08, () => ordinary && device.save('documents', { id: ordinary.id, projectId })],
      [0.03, () => ordinary && this.deletedIds.add(ordinary.id) && device.delete('documents', ordinary.id)],
      [0.04, () => device.save('projects', { id, name: this.folderName(), type: 'folder', parentId: projectId })],
      [0.04, () => folder && device.save('projects', { id: folder.id, name: this.word() })],
      [0.03, () => folder && device.save('projects', { id: folder.id, parentId: sample([null, ...outside]) })],
    ]
    let chance = Math.random()
    await steps.find(([share]) => (chance -= share) < 0)?.[1]()
  }

  /**
   * The words that do not stand in a page once, although nobody deleted it. Of two files that were changed at the same time
   * the other program keeps one. It cannot be told from a person who deletes a word, so the words of the other file
   * (`replaced`) may be in a version of the page, or nowhere if they were written in the file just before.
   */
  async listWrong(device: Device, replaced: readonly string[]): Promise<string[]> {
    const found = countBy(
      (await device.list('documents'))
        .map(({ content }) => content)
        .join()
        .match(wordPattern),
    )
    const versions = JSON.stringify(await device.list('versions'))
    const deletedIds = new Set([...this.deletedIds].map(id => this.idOf(id)))
    const mayBeGone = (word: string, id: string) =>
      deletedIds.has(this.idOf(id)) ||
      (replaced.some(text => text.includes(word)) && (versions.includes(word) || this.outsideWords.has(word)))
    return [...this.words].flatMap(([word, id]) =>
      found[word] === 1 || (!found[word] && mayBeGone(word, id)) ? [] : `${word} of ${id} ${found[word] ?? 0} times`,
    )
  }

  /** The pictures that are more than once in the folder, or not shown where their word stands. */
  async listWrongPictures(device: Device): Promise<string[]> {
    const files = device.files()
    const fileOf = ({ filepath }: Row) => files[String(filepath).slice(device.folder.length + 1)]
    const images = new Map((await device.list('images')).map(image => [image.id, fileOf(image)]))
    const text = (await device.list('documents')).map(({ content }) => content).join()
    const shown = countBy(collectContentIds(text, referencePatterns.images), id => images.get(id))
    const held = countBy(Object.values(files))
    return [...this.pictures].flatMap(picture => {
      const [copies, places] = [held[picture] ?? 0, shown[picture] ?? 0]
      const isRight = text.includes(picture) ? copies === 1 && places === 1 : copies < 2
      return isRight ? [] : `${picture} ${copies} times, shown ${places} times`
    })
  }

  private async draw(device: Device, page: Row): Promise<void> {
    const [id, word] = [crypto.randomUUID(), this.word()]
    const folderId = page['projectId'] ?? null
    await device.save('images', { id, name: word, ext: 'png', entityId: page.id, folderId, data: btoa(word) })
    this.pictures.add(word)
    await this.write(device, page, word, `<image-component id="${id}" alt="${word}"></image-component>`)
  }

  private photograph(page: Row): void {
    if (!existsSync(String(page['filepath']))) return
    const word = this.word()
    writeFileSync(join(dirname(String(page['filepath'])), `${word}.png`), word)
    this.pictures.add(word)
    this.append(page, false, word, `![${word}](${word}.png)`)
  }

  private async write(
    device: Device,
    { content: basedOn, ...page }: Row,
    word = this.word(),
    block = `<p>${word}</p>`,
  ): Promise<void> {
    const content = `${typeof basedOn === 'string' ? basedOn : ''}${block}`
    const saved = await device.save('documents', {
      ...(basedOn === undefined ? page : { id: page.id, basedOn }),
      content,
    })
    if (String(saved['content']).includes(word)) this.words.set(word, page.id)
  }

  private append({ id, filepath }: Row, mayBeNew = false, word = this.word(), block = word): void {
    if (!mayBeNew && !existsSync(String(filepath))) return
    mkdirSync(dirname(String(filepath)), { recursive: true })
    appendFileSync(String(filepath), `\n\n${block}\n`)
    this.words.set(word, id)
    this.outsideWords.add(word)
  }

  private unite({ id, content }: Row): void {
    for (const word of String(content).match(wordPattern) ?? []) {
      const [one, other] = [id, this.words.get(word) ?? id].map(known => this.idOf(known)) as [string, string]
      if (one !== other) this.sameIds.set(other, one)
    }
  }

  private idOf(id: string): string {
    const same = this.sameIds.get(id)
    return same ? this.idOf(same) : id
  }

  private word(): string {
    return `word${this.count++}x`
  }

  private folderName(): string {
    return Math.random() < 0.5 ? sample(['Home', 'Work']) : this.word()
  }

  private name(): string {
    const name = sample(['Plan', 'Ideas', 'Trip', 'Notes'])
    return Math.random() < 0.5 ? name : `${name} ${this.word()}`
  }
}
