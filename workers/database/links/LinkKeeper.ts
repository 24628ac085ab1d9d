import { groupBy, mapValues } from 'lodash-es'
import { findNamedFile, listReferences, plainPath } from '@/shared/pageHtml/patterns'
import { ChangeType, TOLD_TO_ALL, type ChangeRecord, type Image, type StoredDocument } from '@/shared/records'
import { createTurns, type Turns } from '@/shared/timing'
import type { BaseIndexedDB } from '../base/BaseIndexedDB'
import type { Database } from '../layer/Database'
import { reportUnlessClosed } from '../layer/errors'
import { findAwaited } from './findAwaited'
import { clearOwedLinks, listOwedLinks } from './owedLinks'
import { fileKey, PageLinks } from './PageLinks'
import { renewLinks } from './renewLinks'

/** Milliseconds. Moves that follow each other closely count as one. */
const GATHERING = 200
/**
 * Milliseconds. While a person types the title "Plan B", the page is called "Plan" for a moment. If a text "[[Plan]]"
 * became a link to it then, it would be turned into "[[Plan B]]".
 */
const NAMING = 3000
/**
 * Milliseconds. Other programs that move files may correct the links themselves, and a version control system may put
 * the files back.
 */
const OTHERS_WORK = 2000

interface VaultLinks {
  links: PageLinks
  /** Whether every stored page has been read. */
  isComplete: boolean
  /** Paths of new pages and files, with the times from which texts may lead there. */
  arrived: Map<string, number>
  renewal?: ReturnType<typeof setTimeout>
  renewInTurn: Turns
  /** Former paths of what other programs have moved, by the ids of the records. */
  movedByOthers: Map<string, string>
  /** Records that are about to move, and to which no link is corrected. */
  left: Set<string>
  repair?: ReturnType<typeof setTimeout>
  search?: ReturnType<typeof setTimeout>
}

/**
 * Knows which pages refer to which pages and pictures, and keeps these references right.
 *
 * When the page "Plan" is renamed to "Aim", "[[Plan]]" becomes "[[Aim]]" in the files of other pages. And when a page
 * names "[[Trip]]", which does not exist yet, that text becomes a link as soon as there is such a page.
 */
export class LinkKeeper {
  private readonly vaults = new WeakMap<Database, VaultLinks>()

  constructor(private readonly repository: BaseIndexedDB<StoredDocument>) {}

  /** Reads the links of stored pages when a vault is opened. Pages that have changed since then are known already. */
  learn(vaultId: string, pages: readonly StoredDocument[]): void {
    const { links, arrived } = this.of(vaultId)
    for (const { id, content, filepath, title, yamlHeader } of pages) {
      if (!links.has(id)) links.set(id, content, yamlHeader)
      arrived.set(filepath ?? title, 0)
    }
  }

  /** To be called when all pages are known. Some may have moved just before the application was closed. */
  complete(vaultId: string): void {
    this.of(vaultId).isComplete = true
    this.renewSoon(vaultId)
    this.repairLater(vaultId)
    this.arrive(vaultId, [])
  }

  follow(vaultId: string, change: ChangeRecord<StoredDocument>): void {
    const { type, key, obj, oldObj, mods, source } = change
    const { links, arrived } = this.of(vaultId)
    if (type === ChangeType.DELETE) return links.delete(key)
    const isNew = type === ChangeType.CREATE
    const isRewritten = isNew || 'content' in (mods ?? {}) || 'yamlHeader' in (mods ?? {})
    if (obj && isRewritten) links.set(key, obj.content, obj.yamlHeader)
    if (!isNew) this.followMove(vaultId, change)
    if (!obj || !(isNew || 'filepath' in (mods ?? {}) || 'title' in (mods ?? {}))) return
    if (oldObj) arrived.delete(oldObj.filepath ?? oldObj.title)
    this.arrive(vaultId, [obj.filepath ?? obj.title], source === 'device' ? 0 : NAMING)
  }

  /** There are new pages or files at these paths. Texts that name them can become links. */
  arrive(vaultId: string, paths: readonly string[], delay = 0): void {
    const vault = this.of(vaultId)
    for (const path of paths) vault.arrived.set(path, Date.now() + delay)
    if (vault.isComplete) this.searchLater(vaultId, vault)
  }

  private searchLater(vaultId: string, vault: VaultLinks): void {
    vault.search ??= setTimeout(() => {
      vault.search = undefined
      const present = [...vault.arrived].flatMap(([path, time]) => (time <= Date.now() ? path : []))
      for (const path of present) vault.arrived.delete(path)
      if (vault.arrived.size > 0) this.searchLater(vaultId, vault)
      const message = `Pages of vault ${vaultId} still show the names of what has come as text`
      const awaiting = vault.links.listAwaiting(present)
      findAwaited(this.repository, vaultId, awaiting).catch(reportUnlessClosed(message))
    }, GATHERING)
  }

  /** The pages that show this picture by its id. */
  listShowing(vaultId: string, imageId: string): string[] {
    return this.of(vaultId).links.listReferringTo(imageId)
  }

  /** The pages that show or name each of these pictures, by the ids of the pictures. */
  async listNeeding(vaultId: string, images: readonly Image[]): Promise<Map<string, string[]>> {
    const { links, isComplete } = this.of(vaultId)
    if (images.length > 0 && !isComplete) {
      for await (const pages of this.repository.listPaginated(vaultId)) this.learn(vaultId, pages)
    }
    const naming = new Set(images.flatMap(({ filepath }) => (filepath ? links.listNaming(filepath) : [])))
    const named = await this.listNamed(vaultId, [...naming])
    return new Map(images.map(({ id }) => [id, [...links.listReferringTo(id), ...(named.get(id) ?? [])]]))
  }

  /** The pages that mean a picture by the way to its file, by the id of the picture. */
  private async listNamed(vaultId: string, pageIds: string[]): Promise<Map<string, string[]>> {
    const named = new Map<string, string[]>()
    if (pageIds.length === 0) return named
    const all = await this.repository.context.$deviceService.Images.list(vaultId)
    // There can be thousands of pages and pictures.
    const namesakes = groupBy(all, ({ filepath }) => fileKey(filepath ?? ''))
    const vaultFolder = this.repository.vault(vaultId)?.filepath
    for (const page of await this.repository.listByIds(vaultId, pageIds)) {
      for (const reference of listReferences(page)) {
        const images = namesakes[fileKey(plainPath(reference))] ?? []
        const image = findNamedFile(reference, images, page, vaultFolder)
        if (image) named.set(image.id, [...(named.get(image.id) ?? []), page.id])
      }
    }
    return named
  }

  /** A page, picture or folder may have got another path. The files that refer to it are corrected in a moment. */
  followMove(vaultId: string, { key, oldObj, mods, source }: ChangeRecord<{ filepath?: string | null }>): void {
    if (!oldObj?.filepath || !('filepath' in (mods ?? {}))) return
    if (source !== 'device') return this.renewSoon(vaultId)
    const { movedByOthers, left } = this.of(vaultId)
    if (left.delete(key)) return
    if (!movedByOthers.has(key)) movedByOthers.set(key, oldObj.filepath)
    this.repairLater(vaultId)
  }

  /** Other programs are about to move these records. Links to them are corrected when somebody edits the pages with them. */
  leaveLinksTo(vaultId: string, ids: readonly string[]): void {
    for (const id of ids) this.of(vaultId).left.add(id)
  }

  private repairLater(vaultId: string): void {
    const vault = this.of(vaultId)
    if (!vault.isComplete || vault.movedByOthers.size === 0) return
    vault.repair ??= setTimeout(() => {
      vault.repair = undefined
      const message = `Links to what others have moved in vault ${vaultId} lead nowhere`
      this.repair(vaultId, vault).catch(reportUnlessClosed(message))
    }, OTHERS_WORK)
  }

  /** Corrects links that lead nowhere since another program has moved something. */
  private async repair(vaultId: string, { links, movedByOthers }: VaultLinks): Promise<void> {
    const moved = [...movedByOthers]
    movedByOthers.clear()
    const free = new Set(await this.listFree(moved.map(([, path]) => path)))
    const lastPaths = Object.fromEntries(moved.filter(([, path]) => free.has(path)))
    await this.renewLinksTo(vaultId, links, lastPaths, true)
  }

  private renewSoon(vaultId: string): void {
    const vault = this.of(vaultId)
    if (!vault.isComplete) return
    vault.renewal ??= setTimeout(() => {
      vault.renewal = undefined
      const message = `Links to pages that have moved in vault ${vaultId} are still the old ones`
      vault.renewInTurn(() => this.renew(vaultId, vault.links)).catch(reportUnlessClosed(message))
    }, GATHERING)
  }

  private async renew(vaultId: string, links: PageLinks): Promise<void> {
    const database = this.repository.database(vaultId)
    const owed = await listOwedLinks(database)
    if (owed.length === 0) return
    const lastPaths = Object.fromEntries(owed.map(({ recordId, formerPath }) => [recordId, formerPath]))
    await this.renewLinksTo(vaultId, links, lastPaths)
    await clearOwedLinks(database, owed)
  }

  private async renewLinksTo(
    vaultId: string,
    links: PageLinks,
    lastPaths: Record<string, string>,
    onlyDead = false,
  ): Promise<void> {
    const moved = Object.keys(lastPaths)
    if (moved.length === 0) return
    const { Images, Projects } = this.repository.context.$deviceService
    const formerPaths = mapValues(lastPaths, path => [path])
    // Right after a start the converters may not know the pictures yet.
    await Images.indexes.introduce(vaultId, moved)
    const folders = await Projects.table(vaultId).getExisting(moved)
    const movedFolders = folders.flatMap(({ id, filepath }) => (filepath ? { from: lastPaths[id]!, to: filepath } : []))
    // Seen from a new folder, the links of a moved page itself may lead to other pages of the same names. And when a
    // folder moves, files such as PDFs move with it. They have no records, so every page with addresses is looked at.
    const pageIds = new Set([
      ...links.listLinkingTo(formerPaths),
      ...moved.filter(id => links.hasLinks(id)),
      ...(movedFolders.length > 0 ? links.listWithAddresses() : []),
    ])
    // The window shows the address of a link, such as "Work/Plan.md", and the title of a page that is deleted later.
    await renewLinks(this.repository, vaultId, [...pageIds], { formerPaths, movedFolders, onlyDead }, TOLD_TO_ALL)
  }

  /** Of these paths those at which there is nothing. */
  private async listFree(paths: readonly string[]): Promise<string[]> {
    const { context } = this.repository
    const isTaken = await Promise.all(
      paths.map(async filepath => (await context.invoke('deviceService', 'entity:exists', { filepath })).payload),
    )
    return paths.filter((_path, index) => !isTaken[index])
  }

  private of(vaultId: string): VaultLinks {
    const database = this.repository.database(vaultId)
    const vault = this.vaults.get(database) ?? {
      links: new PageLinks(),
      isComplete: false,
      arrived: new Map<string, number>(),
      movedByOthers: new Map<string, string>(),
      left: new Set<string>(),
      renewInTurn: createTurns(),
    }
    this.vaults.set(database, vault)
    return vault
  }
}
