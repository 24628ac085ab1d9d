import { isEqual } from 'lodash-es'
import { publicationOf, settleAddress } from '@/shared/publication'
import { AssistantIndex, EntityType, SearchIndex } from '@/shared/constants'
import { joinContent } from '@/shared/pageHtml/merge/joinContent'
import { mergeContent } from '@/shared/pageHtml/merge/mergeContent'
import { findInPage } from '@/shared/pageHtml/findInPage'
import { collectContentIds, referencePatterns } from '@/shared/pageHtml/patterns'
import { runsInBrowser } from '@/shared/platform'
import { DatagramType } from '@/shared/encryption/DatagramType'
import {
  ChangeType,
  TOLD_TO_ALL,
  type ChangeRecord,
  type PageHtml,
  type SaveOptions,
  type StoredDocument,
  type Vault,
} from '@/shared/records'
import {
  areStrange,
  folderOf,
  isInsideFolder,
  lastSegment,
  readFileNumber,
  pagePathBase,
  createFileId,
  toPageKeys,
  wasBrought,
  type ForeignText,
  type VaultFileWrite,
  type VaultLocation,
} from '@/shared/vaultFolder'
import { BaseIndexedDB, type Fields, type ProgressReporter, type ReadFile } from '../base/BaseIndexedDB'
import { idsOf } from '../base/Fields'
import { hadText } from '../base/records/formerTexts'
import { completeSettings, saveSource, type SaveSettings } from '../base/settings'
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
import { createFieldEncryption } from '../sealing/createFieldEncryption'
import { joinBegunDays } from './joinPages'
import { readPageFile } from './pageFiles'
import { findTaskChanges, readDatedTasks } from './pageTasks'
import { UnwrittenDays } from './UnwrittenDays'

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
  override readonly isKnownByPath = false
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

  readonly unwrittenDays = new UnwrittenDays(this)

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

  override async prepareSave(
    vaultId: string,
    before: StoredDocument | null,
    after: StoredDocument,
    settings: SaveSettings,
  ): Promise<void> {
    if (before?.content === after.content) return
    const { Versions } = this.context.$deviceService
    if (saveSource(settings, this.clientId) === 'device') await Versions.keepLost(vaultId, before, after)
    else Versions.note(after.id, after)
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

  /**
   * Joins a page with what another program has written in its file, from what the file said before (`onDisk`). Nobody else
   * does. The file is written next, over that text. What came too late is in no file any more (`isLate`).
   */
  override async takeIn(
    vaultId: string,
    id: string,
    written: ForeignText,
    onDisk: Partial<StoredDocument> | null,
    isLate = false,
  ): Promise<void> {
    const [page] = await this.listByIds(vaultId, [id])
    if (!page) return
    const { text } = written
    const join = await this.readForeign(page, written, onDisk?.mdContent)
    const file = isLate ? undefined : await this.sealFile({ ...onDisk, id, vaultId, mdContent: text }, page)
    const draft = async (ids: string[]) =>
      (await this.writes.draftStored(vaultId, ids)).map(draft => {
        // With what was typed meanwhile.
        const { content: present } = draft.stored!
        const content = join(present)
        const given = { id, content, ...(content !== present && { updatedAt: new Date().toISOString() }) }
        const spelling = isLate ? undefined : text
        return { ...draft, given, fields: { ...given }, keepsPath: true, spelling, onDisk: file }
      })
    // From the folder: lines that were written here and go are a version then.
    await this.writes.storeInTurn(vaultId, [id], completeSettings({ clientId: 'device', updatedAt: false }), draft)
  }

  /** Answers how to join a text of another program with what its page says by then. */
  private async readForeign(
    page: StoredDocument,
    written: ForeignText,
    before: string | undefined,
  ): Promise<(present: PageHtml) => PageHtml> {
    const { id, vaultId, content: storedContent, mdContent = storedContent } = page
    const { text } = written
    // Another sync program has brought the page's own text from another device, as it was some words ago.
    if (this.vault(vaultId)?.type === 'remote' && hadText(id, text, before)) return present => present
    const theirs = await this.readWritten(page, text)
    if (before !== undefined) {
      const [base = ''] = await this.fileParser.parseBatch(vaultId, [{ ...page, content: before, storedContent }])
      // What is brought from another device may have come from the cloud before.
      const haveSameLines = wasBrought(written)
      return present => mergeContent(base, present, theirs, { haveSameLines })
    }
    // A day has one page.
    if (page.dailyDoc || !areStrange(mdContent, text)) return present => joinContent(present, theirs)
    const { title, projectId } = page
    const time = new Date(written.updatedAt).toISOString()
    const other = { id: createFileId(), title, projectId, content: theirs, createdAt: time, updatedAt: time }
    await this.saveBulk(vaultId, [other], { clientId: TOLD_TO_ALL })
    return present => present
  }

  /** A page as its file has it, in its stored form. */
  private async sealFile(file: Fields<StoredDocument>, { filepath, encryptionKey }: StoredDocument) {
    const whole = { filepath, encryptionKey, ...file }
    if (!(await this.encryption.shouldEncrypt(file.vaultId!))) return whole
    return (await this.encryption.encryptContentBulk(file.vaultId!, [whole]))[0]
  }

  /** What another program has written in the file of a page, to be stored with the pictures that it shows first. */
  private async readWritten(page: StoredDocument, text: string): Promise<PageHtml> {
    const { vaultId, content: storedContent } = page
    const request = { vaultId, entity: [{ ...page, content: text, storedContent }] }
    const { html, images } = await this.context.invoke('utils', 'utils import md', request)
    const [shown = ''] = await this.context.$deviceService.Images.storeShown(vaultId, images, html)
    return shown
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
    this.context.$deviceService.shownEvents.followAll(vaultId, pages)
    withdrawArchived(this.context, vaultId, pages).catch(
      reportUnlessClosed(`Archived pages of vault ${vaultId} still say that they are published`),
    )
    const tasks = this.isDesktop ? pages.flatMap(page => readDatedTasks(vaultId, page)) : []
    if (tasks.length > 0) this.context.emit('deviceService', 'notification:schedule', tasks)
  }

  override subprocessRemoteChanges(vaultId: string, change: ChangeRecord<StoredDocument>): void {
    const { shownEvents } = this.context.$deviceService
    shownEvents.learn(vaultId, change.obj)
    // What another device has changed, that one seals.
    if (typeof change.source === 'number') shownEvents.followOthers(change)
    else {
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
    this.unwrittenDays.follow(vaultId, change)
  }

  override async subprocessLocalChanges(vaultId: string, change: ChangeRecord<StoredDocument>): Promise<void> {
    this.subprocessRemoteChanges(vaultId, change)
    this.context.$deviceService.shownEvents.followPage(vaultId, change)
    await this.context.$deviceService.Versions.createVersionFromChange(vaultId, change)
    const { source, type, obj } = change
    if (source === this.clientId && type === ChangeType.CREATE && obj?.dailyDoc)
      await joinBegunDays({ context: this.context, vaultId }, [obj.dailyDoc])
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
