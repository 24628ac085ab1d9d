import { isEqual } from 'lodash-es'
import { publicationOf, settleAddress } from '@/shared/publication'
import { AssistantIndex, EntityType, SearchIndex } from '@/shared/constants'
import { joinContent } from '@/shared/pageHtml/merge/joinContent'
import { withLinesGoneOn } from '@/shared/pageHtml/merge/withLinesGoneOn'
import { mergeContent } from '@/shared/pageHtml/merge/mergeContent'
import { withEachLineOnce } from '@/shared/pageHtml/merge/withEachLineOnce'
import { findInPage } from '@/shared/pageHtml/findInPage'
import { collectContentIds, referencePatterns } from '@/shared/pageHtml/patterns'
import { runsInBrowser } from '@/shared/platform'
import { DatagramType } from '@/shared/encryption/DatagramType'
import {
  TOLD_TO_ALL,
  type ChangeRecord,
  type PageHtml,
  type SaveOptions,
  type StoredDocument,
  type Vault,
} from '@/shared/records'
import {
  FileFailureCode,
  folderOf,
  isInsideFolder,
  lastSegment,
  readFileNumber,
  pagePathBase,
  areStrange,
  createFileId,
  toPageKeys,
  wasBrought,
  type FileOutcome,
  type ForeignText,
  type VaultFileWrite,
  type VaultLocation,
} from '@/shared/vaultFolder'
import { BaseIndexedDB, type Fields, type ProgressReporter, type ReadFile } from '../base/BaseIndexedDB'
import { idsOf } from '../base/Fields'
import { FileTexts } from '../base/files/FileTexts'
import { hadText } from '../base/records/formerTexts'
import { linesOf } from '../base/isAlike'
import type { SyncedCount } from '../base/files/syncAllToDevice'
import { DeviceEntityWriter } from '../device/DeviceEntityWriter'
import { EntityDeviceIO } from '../device/EntityDeviceIO'
import { HtmlParser, MarkdownParser } from '../device/parsers'
import { ExpectedPages } from './ExpectedPages'
import { reportUnlessClosed } from '../layer/errors'
import type { WriteTransaction } from '../layer/Transaction'
import { LinkKeeper } from '../links/LinkKeeper'
import { oweLinks } from '../links/owedLinks'
import { withdrawArchived } from '../sharing/endPublications'
import { rememberEvents } from '../sharing/rememberEvents'
import { createFieldEncryption } from '../sealing/createFieldEncryption'
import { readPageFile } from './pageFiles'
import { findTaskChanges, readDatedTasks } from './pageTasks'

/**
 * A change that may come too late. It is dropped if the stored page is no longer exactly the one in `replaces`, no longer
 * at one of the paths in `movedFrom`, or was changed after `unlessEditedSince`.
 */
export type PageChange = Fields<StoredDocument> & {
  replaces?: StoredDocument
  movedFrom?: readonly string[]
  unlessEditedSince?: string
}

/** The pages of a vault. */
export class DocumentsIndexedDB extends BaseIndexedDB<StoredDocument> {
  override readonly tableName = 'documents'
  override readonly placing = 'beside'
  override readonly essentialFields = ['title', 'content']
  override shouldStoreLocally = true
  override pacesFiles = true
  override entity = 'document'
  override contentKey = 'content'
  override searchIndex = SearchIndex.DOCUMENT
  override vectorIndex = AssistantIndex.DOCUMENT
  override parserIndex = EntityType.DOCUMENT
  override parser = new HtmlParser(this.context)
  private readonly fileParser = new MarkdownParser(this.context)
  override writer = new DeviceEntityWriter(new EntityDeviceIO(this.context), {
    serialize: (page: StoredDocument) => this.createDeviceWriteMeta(page),
  })
  override encryption = createFieldEncryption(this.context, DatagramType.DOCUMENT)

  /** Pages that an import shows before it has stored them. */
  readonly expected = new ExpectedPages()

  readonly links = new LinkKeeper(this)

  readonly fileTexts = new FileTexts()
  /** What others have written in files and pages have by now, until the files are written. */
  private readonly takenTexts = new Map<string, string>()
  /** Pages that are about to get them. */
  private readonly takingIn = new Set<string>()

  /**
   * Some of the vault's pages as the window lists them. What is found in a text stands in its place. From a template
   * other pages are made at once, so its text comes along.
   */
  async listRead(vaultId: string, cursor: string | null, limit: number): Promise<Fields<StoredDocument>[]> {
    const pages = await this.list(vaultId, undefined, undefined, cursor, limit)
    this.indexes.offer(vaultId, pages)
    return pages.map(page => {
      const { mdContent: _markdown, ...listed } = withFound(page)
      return listed.found && !page.template ? { ...listed, content: undefined } : { ...listed, found: undefined }
    })
  }

  override async save(vaultId: string, page: Fields<StoredDocument>, options?: SaveOptions): Promise<StoredDocument> {
    await this.expected.untilStored([page.id])
    return super.save(vaultId, page, options)
  }

  override async saveBulk(vaultId: string, pages: PageChange[], options?: SaveOptions): Promise<StoredDocument[]> {
    // Only the import itself, which stores these pages, must not wait for them.
    if (options?.clientId !== 'device') await this.expected.untilStored(pages.map(({ id }) => id))
    return super.saveBulk(vaultId, pages, options)
  }

  override async delete(
    vaultId: string,
    page: Fields<StoredDocument>,
    options?: SaveOptions,
  ): Promise<Fields<StoredDocument>> {
    await this.expected.untilStored([page.id])
    return super.delete(vaultId, page, options)
  }

  override async deleteBulk(vaultId: string, pages: { id: string }[], options?: SaveOptions): Promise<void> {
    await this.expected.untilStored(pages.map(({ id }) => id))
    return super.deleteBulk(vaultId, pages, options)
  }

  /**
   * Changes of a page from the window, its file and other devices meet here. A text that was written on the basis of an
   * older one (`basedOn`) is merged with the present text. Null drops the change.
   */
  override settleChange(
    { basedOn, replaces, movedFrom, unlessEditedSince, ...given }: PageChange,
    stored: StoredDocument | null,
  ): Fields<StoredDocument> | null {
    const change = settleAddress(movedFrom ? withoutFileNumber(given, stored) : given, stored)
    if (replaces && !isEqual(replaces, stored)) return null
    if (movedFrom && !movedFrom.includes(stored?.filepath ?? '')) return null
    if (unlessEditedSince && stored?.updatedAt !== unlessEditedSince) return null
    if (!stored || basedOn === undefined || change.content === undefined) return super.settleChange(change, stored)
    const content = mergeContent(basedOn, change.content, stored.content ?? '')
    if (content === change.content) return change
    const { mdContent: _outdated, ...fields } = change
    return { ...fields, content }
  }

  override makePathBase(record: Fields<StoredDocument>, parentPath: string | null, location: VaultLocation): string {
    return pagePathBase(record, parentPath, location)
  }

  /** A page keeps its path until its title or its folder changes, or it is archived. */
  override async createFilepathBase(
    stored: StoredDocument | null,
    page: Fields<StoredDocument>,
    writeToDevice: boolean,
    vault: Vault,
  ): Promise<string | null> {
    const merged = { ...stored, ...page }
    const isMoved = ['title', 'projectId', 'archived', 'fileNumber'].some(field => field in page)
    const isPlaced = 'title' in merged && 'projectId' in merged
    if (!writeToDevice || (!merged.archived && !isMoved && isPlaced)) return merged.filepath ?? null

    if (merged.dailyDoc && merged.filepath && this.isInInnerVault(merged.filepath, vault)) return merged.filepath

    const { $config, $deviceService } = this.context
    const folder = merged.projectId ? await $deviceService.Projects.table(vault.id).get(merged.projectId) : null
    // The vault has just got its folder, and this page's own folder has no directory yet. It comes first.
    if (folder && !folder.filepath) return merged.filepath ?? null
    const { sep } = $config
    const base = pagePathBase(merged, folder?.filepath, { vaultPath: vault.filepath ?? '', sep })
    // A person may have called the file exactly like the page, for example "What?.md", although not every system allows
    // that name. The file keeps it.
    const isCalledLikeIt = !merged.fileNumber && merged.filepath === `${folderOf(base, sep)}${sep}${merged.title}.md`
    return isCalledLikeIt ? merged.filepath! : base
  }

  /** A day has one page. Another program can have begun its file a moment ago; what it holds then comes into the page. */
  override isFileOf({ dailyDoc }: Fields<StoredDocument>, path: string, { type }: Vault): boolean {
    return type === 'remote' && Boolean(dailyDoc) && lastSegment(path, this.context.$config.sep) === `${dailyDoc}.md`
  }

  override async followSave(
    transaction: WriteTransaction,
    before: StoredDocument | null,
    after: StoredDocument,
  ): Promise<void> {
    if (before?.filepath && before.filepath !== after.filepath) await oweLinks(transaction, after.id, before.filepath)
  }

  /**
   * Links in a page's file name the files of other pages. In a large vault the first pages are written before the last
   * ones have their paths, so the pages with links are written once more.
   */
  override async syncAllToDevice(vault: Vault, progress?: ProgressReporter): Promise<SyncedCount> {
    const count = await super.syncAllToDevice(vault, progress)
    if (count.written + count.failed <= this.pageSize) return count
    for await (const pages of this.listPaginated(vault.id)) {
      const linking = pages.filter(({ content }) => collectContentIds(content, referencePatterns.links).length > 0)
      await this.rewrite(vault.id, idsOf(linking)).catch(
        reportUnlessClosed(`Some links in the files of vault ${vault.id} may lead to namesakes`),
      )
    }
    return count
  }

  override createDeviceWriteMeta(page: StoredDocument): VaultFileWrite {
    const file = super.createDeviceWriteMeta(page)
    const keepsNoCopy = this.vault(file.vaultId)?.type === 'remote'
    return { ...file, keepsNoCopy, metadata: { ...file.metadata, ...toPageKeys(page) } }
  }

  override async writeToDevice(page: StoredDocument, onDisk: StoredDocument | null): Promise<FileOutcome | null> {
    const taken = this.takenTexts.get(page.id)
    const present = onDisk && taken !== undefined ? { ...onDisk, mdContent: taken } : onDisk
    const outcome = await super.writeToDevice(page, present)
    if (outcome?.unread !== undefined) {
      const isDeleted = (await this.table(page.vaultId).get(page.id)) === null
      // It takes its last words to the trash, and what others wrote stays beside it.
      if (isDeleted) return super.writeToDevice(page, null)
      this.takeInOnce(page, outcome.unread, present?.mdContent).catch(
        reportUnlessClosed(`What others wrote in the file of page ${page.id} is not in the page`),
      )
      const message = 'The page takes in first what others have written there'
      return { filepath: outcome.filepath, failure: { code: FileFailureCode.UNAVAILABLE, message } }
    }
    if (!outcome?.failure) {
      this.takenTexts.delete(page.id)
      if (present?.mdContent) this.fileTexts.noteReplaced(page.id, present.mdContent)
    }
    return outcome
  }

  /** While somebody writes, the file is tried again before the page has what another program wrote there. */
  private async takeInOnce(page: StoredDocument, written: ForeignText, last?: string): Promise<void> {
    const { id, vaultId } = page
    if (this.takingIn.has(id)) return
    this.takingIn.add(id)
    try {
      if (this.takenTexts.get(id) !== written.text) await this.takeIn(page, written, last)
    } finally {
      this.takingIn.delete(id)
    }
    this.files.start(vaultId, [id])
  }

  /** Joins a page with what another program has written in its file. Only then is the file written. */
  private async takeIn({ id, vaultId }: StoredDocument, written: ForeignText, last?: string): Promise<void> {
    const [page] = await this.listByIds(vaultId, [id])
    if (!page) return
    const { text } = written
    const isBrought = wasBrought(written)
    const content = this.isEarlierText(page, written)
      ? page.content
      : await this.joinWritten(page, { text, html: await this.readWritten(page, text), isBrought }, last)
    const { Versions } = this.context.$deviceService
    const left = new Set(linesOf(content))
    const hasLost = linesOf(page.content).some(line => !left.has(line))
    // Somebody may have put an old text back.
    if (hasLost) await Versions.addVersion(vaultId, Versions.createVersion(vaultId, page), true)
    const change: PageChange = { id, content, basedOn: page.content }
    if (content !== page.content) await this.save(vaultId, change, { clientId: TOLD_TO_ALL })
    this.takenTexts.set(id, text)
    this.fileTexts.forget(id)
  }

  /** What another program has written in the file of a page, to be stored with the pictures that it shows first. */
  private async readWritten(page: StoredDocument, text: string): Promise<PageHtml> {
    const { vaultId, content: storedContent } = page
    const request = { vaultId, entity: [{ ...page, content: text, storedContent }] }
    const { html, images } = await this.context.invoke('utils', 'utils import md', request)
    const [shown = ''] = await this.context.$deviceService.Images.storeShown(vaultId, images, html)
    return shown
  }

  /**
   * Whether another sync program has brought the page's own text from another device, as it was some words ago. The file
   * here did not have that yet.
   */
  private isEarlierText({ id, vaultId }: StoredDocument, { text }: ForeignText): boolean {
    if (this.vault(vaultId)?.type !== 'remote' || this.fileTexts.hasReturned(id, text)) return false
    return hadText(id, text)
  }

  /**
   * Joins a page with the text that another program has written in its file, from the one that the program had read. Where
   * both have changed the same words, theirs is a version as well. An old text that comes back while somebody writes does
   * not cut the line in which they do. One that is brought from another device (`isBrought`) can have a line, or the
   * beginning of one, that has come from the cloud: that is one line.
   */
  async joinWritten(
    page: StoredDocument,
    written: { text: string; html: PageHtml; isBrought: boolean },
    last = page.mdContent ?? '',
  ): Promise<PageHtml> {
    const { id, vaultId, content } = page
    const { text } = written
    const hasReturned = !this.files.pace.isFree && this.fileTexts.hasReturned(id, text)
    const html = hasReturned ? withLinesGoneOn(written.html, content) : written.html
    const read = this.fileTexts.findRead(id, text, last)
    if (read === page.mdContent) return html
    const [base = ''] = await this.fileParser.parseBatch(vaultId, [{ ...page, content: read, storedContent: content }])
    let hasSameWords = false
    const options = { haveSameLines: written.isBrought, onSameWords: () => (hasSameWords = true) }
    const merged = mergeContent(base, content, html, options)
    const joined = written.isBrought ? withEachLineOnce(merged, base, [content, html]) : merged
    const { Versions } = this.context.$deviceService
    if (hasSameWords)
      await Versions.addVersion(vaultId, Versions.createVersion(vaultId, { ...page, content: html }), true)
    return joined
  }

  /**
   * What the page does not say is added to it, unless the file only had an earlier text of it. Another sync program may
   * have brought the file before the page came from the cloud, and somebody may have written in it. A text that has nothing
   * in common with the page is one of its own, from another device.
   */
  override async keepReplaced(
    page: StoredDocument,
    { text, updatedAt }: Omit<ForeignText, 'changedAt'>,
  ): Promise<void> {
    const present = new Set(linesOf(page.mdContent))
    if (linesOf(text).every(line => present.has(line))) return
    const { id, vaultId, content: basedOn = '' } = page
    if (hadText(id, text)) return
    const html = await this.readWritten(page, text)
    // Others may have begun with what the page said a moment ago.
    const texts = [page.mdContent, ...this.fileTexts.listFormer(id).filter(former => former.trim())]
    const isOfPage = texts.some((former = '') => !areStrange(former, text))
    // A day has one page.
    if (!page.dailyDoc && !isOfPage) {
      const { title, projectId } = page
      const time = new Date(updatedAt).toISOString()
      const times = { createdAt: time, updatedAt: time }
      const other = { id: createFileId(), title, projectId, content: html, ...times }
      await this.saveBulk(vaultId, [other], { clientId: TOLD_TO_ALL })
      return
    }
    const content = joinContent(basedOn, html)
    const change: PageChange = { id, content, basedOn }
    if (content !== basedOn) await this.save(vaultId, change, { clientId: TOLD_TO_ALL })
  }

  deserializeWriterEntity(file: ReadFile): Fields<StoredDocument> {
    return readPageFile(file)
  }

  override async initialIndex(vaultId: string): Promise<void> {
    await super.initialIndex(vaultId)
    this.links.complete(vaultId)
  }

  /** The host reminds of tasks, and knows none of them yet when a vault is opened. */
  override initialPostprocess(vaultId: string, pages: StoredDocument[]): void {
    this.links.learn(vaultId, pages)
    withdrawArchived(this.context, vaultId, pages).catch(
      reportUnlessClosed(`Archived pages of vault ${vaultId} still say that they are published`),
    )
    const tasks = this.isDesktop ? pages.flatMap(page => readDatedTasks(vaultId, page)) : []
    if (tasks.length > 0) this.context.emit('deviceService', 'notification:schedule', tasks)
  }

  override subprocessRemoteChanges(vaultId: string, change: ChangeRecord<StoredDocument>): void {
    // What another device has changed, that one seals.
    if (typeof change.source !== 'number') {
      this.followSharing(vaultId, change).catch(
        reportUnlessClosed(`The images of page ${change.key} are not sealed like the page`),
      )
    }
    if (!this.isDesktop) return
    this.links.follow(vaultId, change)
    if (change.oldObj?.archived && change.obj?.archived === false && change.source !== 'device') {
      this.context.$deviceService.Images.leaveArchive(vaultId, change.key).catch(
        reportUnlessClosed(`The images of page ${change.key} are still in the archive`),
      )
    }
    for (const taskChange of findTaskChanges(vaultId, change)) {
      this.context.emit('deviceService', 'notification:updateEvent', { vaultId, change: taskChange })
    }
  }

  override async subprocessLocalChanges(vaultId: string, change: ChangeRecord<StoredDocument>): Promise<void> {
    this.subprocessRemoteChanges(vaultId, change)
    await this.context.$deviceService.Versions.createVersionFromChange(vaultId, change)
    if (change.obj) await rememberEvents(this.context, vaultId, change.obj)
  }

  /**
   * Vaults could once be made inside each other. A day's page of the inner vault must stay there, and not move to the
   * "My Day" of the outer one.
   */
  private isInInnerVault(path: string, outer: Vault): boolean {
    const { $config, $deviceService } = this.context
    const isInside = (inner: string, folder: string) => isInsideFolder(inner, folder, $config.sep)
    return $deviceService.vaultDatabases
      .list()
      .some(({ filepath }) => filepath && isInside(filepath, outer.filepath ?? '') && isInside(path, filepath))
  }

  /**
   * The window keeps no text of pages that nobody has opened, unless this browser alone has it: what came from the cloud
   * is there as well.
   */
  override syncToStore(vaultId: string, change: ChangeRecord<StoredDocument>): void {
    const { obj, source } = change
    const isSafe = !runsInBrowser(this.context.$config) || typeof source === 'number'
    super.syncToStore(vaultId, obj && isSafe && source !== this.clientId ? { ...change, obj: withFound(obj) } : change)
  }

  /** The images of a published page are not encrypted for as long as it is published. */
  private async followSharing(vaultId: string, { obj, oldObj }: ChangeRecord<StoredDocument>): Promise<void> {
    const isPublic = obj && publicationOf(obj) !== null
    if (!(isPublic || oldObj?.sharingUuid) || !(await this.encryption.shouldEncrypt(vaultId))) return
    const { sealing, Images } = this.context.$deviceService
    await sealing.inTurn(vaultId, () =>
      isPublic ? Images.sealing.decryptAttachmentsOnEnableSharing(vaultId, obj) : Images.encryptAllContent(vaultId),
    )
  }
}

/** "Trip 1.md" is a file of the page "Trip" if that has this number. */
function withoutFileNumber({ title, ...fields }: Fields<StoredDocument>, stored: StoredDocument | null) {
  const number = title === undefined ? null : readFileNumber(title, stored?.title ?? '')
  return title === undefined || (number && number === stored?.fileNumber) ? fields : { ...fields, title }
}

/** A page that cannot be read stays as it is. */
function withFound(page: StoredDocument): StoredDocument {
  try {
    return { ...page, found: findInPage(page) }
  } catch (error) {
    console.error(`The content of page ${page.id} could not be read`, error)
    return page
  }
}
