import { appendFileSync, existsSync } from 'node:fs'
import { countBy, sample } from 'lodash-es'
import type { Folder } from '@/shared/records'
import { subtreeOf } from '../../workers/database/repositories/folderTree'
import type { Device, Row } from './Device'

const wordPattern = /word\d+x/g

/**
 * Write, rename, move and delete on two devices whose folders another program mirrors, and write with a text editor in the
 * files. Each name is given once: two pages of one name and place would be one file to such a program.
 */
export class MirroredPeople {
  /** The page of each word. */
  private readonly words = new Map<string, string>()
  /** Written in files. */
  private readonly outsideWords = new Set<string>()
  private readonly deletedIds = new Set<string>()
  /** A page can be there twice for a while: one of its ids by the other. */
  private readonly sameIds = new Map<string, string>()
  private count = 0

  async act(device: Device): Promise<void> {
    const [pages, folders] = (await Promise.all(['documents', 'projects'].map(table => device.list(table)))) as [
      Row[],
      Row[],
    ]
    for (const page of pages) this.unite(page)
    const [page, folder] = [sample(pages), sample(folders)]
    const projectId = sample([folder?.id, null]) ?? null
    const id = crypto.randomUUID()
    const inside = subtreeOf(folder?.id ?? '', folders as unknown as Folder[])
    const outside = folders.flatMap(({ id }) => (inside.has(id) ? [] : id))

    const steps: [share: number, step: () => unknown][] = [
      [0.22, () => this.write(device, { id, title: this.name(), projectId })],
      [0.3, () => page && this.write(device, page)],
      [0.08, () => page && this.append(page)],
      [0.1, () => page && device.save('documents', { id: page.id, title: this.name() })],
      [0.1, () => page && device.save('documents', { id: page.id, projectId })],
      [0.04, () => page && this.deletedIds.add(page.id) && device.delete('documents', page.id)],
      [0.08, () => device.save('projects', { id, name: this.name(), type: 'folder', parentId: projectId })],
      [0.05, () => folder && device.save('projects', { id: folder.id, name: this.name() })],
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

  private async write(device: Device, { content: basedOn, ...page }: Row): Promise<void> {
    const word = this.word()
    const content = `${typeof basedOn === 'string' ? basedOn : ''}<p>${word}</p>`
    const saved = await device.save('documents', {
      ...(basedOn === undefined ? page : { id: page.id, basedOn }),
      content,
    })
    if (String(saved['content']).includes(word)) this.words.set(word, page.id)
  }

  private append({ id, filepath }: Row): void {
    if (!existsSync(String(filepath))) return
    const word = this.word()
    appendFileSync(String(filepath), `\n\n${word}\n`)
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

  private name(): string {
    return `${sample(['Plan', 'Ideas', 'Trip', 'Notes'])} ${this.word()}`
  }
}
