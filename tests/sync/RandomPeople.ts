import { writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { countBy, sample } from 'lodash-es'
import { vi } from 'vitest'
import type { Folder } from '@/shared/records'
import { parentsFirst, subtreeOf } from '../../workers/database/repositories/folderTree'
import type { Device, Row } from './Device'

/** Milliseconds. */
const PATIENCE = 20_000

/** Write in one vault on several devices, and remember each word whose saving was confirmed. */
export class RandomPeople {
  /** The page of each word. */
  private readonly words = new Map<string, string>()
  private readonly deletedIds = new Set<string>()
  /** Words whose line somebody has taken out, or was about to. Nobody ever writes on in such a line. */
  private readonly removed = new Set<string>()
  /**
   * Words on pages of a day. They can stand there twice, and their beginnings too, if somebody writes on while another device
   * joins two pages of the day.
   */
  private readonly ofDays = new Set<string>()
  /**
   * Once a backup of the backend is put back, the devices know no common text. A line that differs stands twice, and so may a
   * page.
   */
  hasCommonTexts = true
  /** All words have the same length, so none begins like another. */
  private count = 10_000
  /** Bytes are stored before their record, so a device that is killed in between may keep them to itself. */
  readonly halfPainted = new Set<string>()

  async act(device: Device): Promise<void> {
    const [pages, folders, pictures] = (await Promise.all(
      ['documents', 'projects', 'images'].map(table => device.list(table)),
    )) as [Row[], Row[], Row[]]
    const [page, folder, picture] = [sample(pages), sample(folders), sample(pictures)]
    const projectId = sample([folder?.id, null]) ?? null
    const day = `2026-03-0${1 + Math.floor(Math.random() * 3)}`
    const ordinary = page && !page['dailyDoc'] ? page : undefined
    const id = crypto.randomUUID()
    const inside = subtreeOf(folder?.id ?? '', folders as unknown as Folder[])
    const outside = folders.flatMap(({ id }) => (inside.has(id) ? [] : id))

    const steps: [share: number, step: () => unknown][] = [
      [0.1, () => this.write(device, { id, title: this.name(), projectId })],
      [
        0.05,
        () => this.write(device, pages.find(({ dailyDoc }) => dailyDoc === day) ?? { id, title: day, dailyDoc: day }),
      ],
      [0.04, () => device.save('documents', { id, title: this.name(), projectId, content: '' })],
      [0.04, () => folder && this.bringFile(device, folder)],
      [0.26, () => page && this.write(device, page)],
      [0.05, () => ordinary && this.removeLine(device, ordinary)],
      [0.07, () => ordinary && device.save('documents', { id: ordinary.id, title: this.name() })],
      [0.07, () => ordinary && device.save('documents', { id: ordinary.id, projectId })],
      [0.04, () => page && device.save('documents', { id: page.id, pinned: !page['pinned'] })],
      [0.05, () => device.save('projects', { id, name: this.name(), type: 'folder', parentId: projectId })],
      [0.03, () => folder && device.save('projects', { id: folder.id, name: this.name() })],
      [0.06, () => page && device.save('images', { id, name: id, ext: 'png', entityId: page.id, data: paint(id) })],
      [0.03, () => picture && this.repaint(device, picture.id)],
      [0.01, () => picture && device.delete('images', picture.id)],
      [0.05, () => ordinary && this.giveUp([ordinary]) && device.delete('documents', ordinary.id)],
      [0.03, () => folder && device.save('projects', { id: folder.id, parentId: sample([null, ...outside]) })],
      [0.02, () => folder && this.deleteFolder(device, folder.id)],
    ]
    let chance = Math.random()
    const work = steps.find(([share]) => (chance -= share) < 0)?.[1]()
    // What is refused, such as the deletion of a folder in which others are busy, is never answered.
    await Promise.race([work, wait(PATIENCE, undefined, { ref: false })])
  }

  /**
   * The words that do not stand in their page once, although nobody deleted it, or that stand in another one, and parts of
   * words beside the whole ones.
   */
  async listWrong(device: Device): Promise<string[]> {
    const places = (await device.list('documents')).flatMap(({ id, content }) =>
      (String(content).match(/word\d+x?/g) ?? []).map(word => ({ word, id })),
    )
    const found = countBy(places, 'word')
    const mayRepeat = (word: string) => !this.hasCommonTexts || this.ofDays.has(word)
    const isOnce = (word: string) => found[word] === 1 || (found[word] && mayRepeat(word))
    const wrong = [...this.words].flatMap(([word, id]) =>
      isOnce(word) || (this.removed.has(word) && !found[word]) || (this.deletedIds.has(id) && !found[word])
        ? []
        : `${word} of ${id} ${found[word] ?? 0} times`,
    )
    const isHome = ({ word, id }: { word: string; id: string }) => (this.words.get(word) ?? id) === id
    const atHome = new Set(places.filter(isHome).map(({ word }) => word))
    // Of a page that stands twice, the second one has the words too. No word may stand there alone.
    const mayStray = (word: string) => this.ofDays.has(word) || (!this.hasCommonTexts && atHome.has(word))
    const astray = places.flatMap(place =>
      isHome(place) || mayStray(place.word) ? [] : `${place.word} of ${this.words.get(place.word)} in ${place.id}`,
    )
    return [...wrong, ...astray, ...Object.keys(found).filter(word => found[`${word}x`] && !mayRepeat(`${word}x`))]
  }

  /** What the tree of the sidebar does not lead to. */
  async listStrays(device: Device): Promise<Row[]> {
    const [pages, folders] = await Promise.all([device.list('documents'), device.list('projects')])
    const shown = new Set<unknown>([...parentsFirst(folders as unknown as Folder[])].flat().map(({ id }) => id))
    return [
      ...folders.filter(({ id }) => !shown.has(id)),
      ...pages.filter(({ projectId }) => projectId && !shown.has(projectId)),
    ]
  }

  /** Only the device knows what lies in it by then: a pull may bring more at any moment. */
  private deleteFolder(device: Device, id: string): Promise<unknown> {
    const { Projects } = device.window.controller
    const { mayGo } = Object.getPrototypeOf(Projects) as Pick<typeof Projects, 'mayGo'>
    // Asked last before they are deleted, with the pages that go along.
    Projects.mayGo = async (vaultId, ids, pageIds = []) => {
      const isFree = await mayGo.call(Projects, vaultId, ids, pageIds)
      if (isFree) this.giveUp(pageIds.map(id => ({ id })))
      return isFree
    }
    return device.delete('projects', id)
  }

  private giveUp(pages: { id: string }[]): true {
    for (const { id } of pages) this.deletedIds.add(id)
    return true
  }

  /** In a line of its own or behind others, often with a save before the last letter. */
  private async write(device: Device, { content: shown, ...page }: Row): Promise<void> {
    const word = `word${this.count++}x`
    if (page['dailyDoc']) this.ofDays.add(word)
    let basedOn = typeof shown === 'string' ? shown : undefined
    const lines = basedOn?.match(/<p>.*?<\/p>/g) ?? []
    const line = Math.random() < 0.5 ? sample(lines) : undefined
    const name = Math.random() < 0.3 ? 'h3' : 'p'
    const withText = (text: string) =>
      line ? basedOn!.replace(line, line.replace('</p>', ` ${text}</p>`)) : `${basedOn ?? ''}<${name}>${text}</${name}>`
    const [begun, content] = [withText(word.slice(0, -1)), withText(word)]
    if (basedOn !== undefined && Math.random() < 0.5) {
      await device.save('documents', { id: page.id, basedOn, content: begun })
      await wait(Math.random() * 100)
      basedOn = begun
    }
    const fields = basedOn === undefined ? page : { id: page.id, basedOn }
    const saved = await device.save('documents', { ...fields, content })
    if (String(saved['content']).includes(word)) this.words.set(word, page.id)
  }

  /** As another program makes one, beside the directory of a folder. */
  private async bringFile(device: Device, { filepath }: Row): Promise<void> {
    if (typeof filepath !== 'string') return
    const word = `word${this.count++}x`
    try {
      writeFileSync(join(dirname(filepath), `${this.name()}.md`), word, { flag: 'wx' })
    } catch {
      // There is one of that name, or somebody has just moved the directory.
      return
    }
    const find = async () => (await device.list('documents')).find(({ content }) => String(content).includes(word))
    const page = await vi.waitUntil(find, { timeout: PATIENCE / 2 }).catch(() => undefined)
    if (page) this.words.set(word, page.id)
  }

  private async removeLine(device: Device, { id, content }: Row): Promise<void> {
    const basedOn = String(content)
    const [line, word] = sample([...basedOn.matchAll(/<h3>(word\d+x)<\/h3>/g)]) ?? []
    if (!line || !word) return
    // A device that is killed meanwhile does not tell.
    this.removed.add(word)
    await device.save('documents', { id, basedOn, content: basedOn.replace(line, '') || '<p></p>' })
  }

  private async repaint(device: Device, id: string): Promise<void> {
    this.halfPainted.add(id)
    await device.save('images', { id, data: paint(id) })
    this.halfPainted.delete(id)
  }

  private name(): string {
    return sample(['Plan', 'Ideas', 'Trip', 'Notes'])
  }
}

/** Begins with the id, and is another picture each time. */
function paint(id: string): string {
  return btoa(id + String(Math.random()).repeat(5000))
}
