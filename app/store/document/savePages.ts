import { isMatch } from 'lodash-es'
import { NoRoom } from '@/bus/database/RepositoryClient'
import type { AppServices } from '@/services'
import { ServiceKey } from '@/shared/constants'
import { createId } from '@/shared/createId'
import { mergeContent } from '@/shared/pageHtml/merge/mergeContent'
import { settleAddress } from '@/shared/publication'
import type { Document, PageHtml, StoredDocument } from '@/shared/records'
import type { Change } from '../records/changes'
import { useUserStore } from '../account/useUserStore'
import { storeMissing } from '../storage/storeMissing'
import { useStorageStore } from '../storage/useStorageStore'
import { useKnownVaults } from '../vault/useKnownVaults'
import { FLUSH_EDITORS } from './editorEvents'
import { FilesOnTheWay } from './FilesOnTheWay'
import { PageBases } from './PageBases'
import { PageSaver, type PageEdit } from './PageSaver'
import type { PageLoading } from './loadPages'
import type { PageTables } from './pageTables'
import { toStoredFields } from './storedPage'
import { UnsavedEdits, type UnsavedEdit } from './UnsavedEdits'

export type PageChange = Change<Document> & {
  /** With `omitUpdate` the page keeps its `updatedAt`. */
  meta?: { omitUpdate?: boolean }
}

/**
 * Takes the changes that this window makes to pages.
 *
 * `update` gets some fields of a page, from an editor or a menu. They go into the window's copy, from which tasks,
 * labels and links are then read, and into the database (`PageSaver` decides when). The database answers with the text
 * that it has stored, which may hold more than was sent.
 *
 * Example: while "Trip" is being typed in, another device adds a line to it. The save names the text from which the
 * typing began (`PageBases`), the database joins both changes, and its answer brings the line into the editor.
 */
export function createPageSaving(
  services: AppServices,
  tables: PageTables,
  { textOf, removedIds }: Pick<PageLoading, 'textOf' | 'removedIds'>,
) {
  const { pages } = tables
  const bases = new PageBases()
  const unsaved = new UnsavedEdits(vaultId => {
    const { encryption } = services
    const isSealed = useKnownVaults().byId(vaultId)?.type === 'remote' && encryption.isEncryptionEnabled()
    return isSealed ? encryption.editSeal : undefined
  }, hasSealedPages)
  /** By the id of the page, while the caret is in the title. The page gets it later. */
  const typedTitles = new Map<string, string>()
  const files = new FilesOnTheWay(services)
  const saver = new PageSaver({ commit: commitTyped, store, remember, onFailure: reportFailure })

  async function update({ meta, ...given }: PageChange): Promise<void> {
    // Whoever hands over a whole page that nobody has opened does not mean to empty it.
    if (given.content === undefined) delete given.content
    if ('title' in given) typedTitles.delete(given.id)
    const page = pages.get(given.id)
    const vaultId = page?.vaultId ?? useKnownVaults().activeVaultId
    if (!page || !vaultId || changesNothing(given)) return
    const change = settleAddress(given, page)

    services.entities.folder.tellIfStillPublic(page, change.projectId)
    // The tasks of an archived page are no longer known. Ticks in a list are applied a moment later, and would be lost.
    if (change.archived) services.entities.task.applyTicks()

    const stampsUpdate = !meta?.omitUpdate
    if (page.status === 'new') return create(vaultId, page, change)

    if ('content' in change) {
      // A save has to name the text from which the change began, so that one is fetched first.
      if (page.content === undefined) {
        if ((await textOf(page.id)) !== null) await update({ meta, ...change })
        return
      }
      bases.begin(page.id, page.content)
    }
    const isTyping = 'content' in change && !change.updateId && page.status !== 'creating'
    if (!isTyping) commit(stampsUpdate ? { ...change, updatedAt: now() } : change)
    const uncommitted = isTyping ? (Object.keys(change) as (keyof Document)[]) : []
    saver.save({ vaultId, fields: change, uncommitted, stampsUpdate })
  }

  /**
   * Stores a page that was only in the window. This first save contains the whole page; what is changed meanwhile
   * follows with the next one.
   */
  async function create(vaultId: string, page: Document, change: Change<Document>): Promise<void> {
    const order =
      change.order || page.order || services.entities.folder.nextOrder(change.projectId ?? page.projectId ?? null)
    const created = pages.set({ ...page, ...change, order, vaultId, status: 'creating', updatedAt: now() })
    postprocess(created)
    bases.begin(page.id, '')
    saver.save({ vaultId, fields: created, uncommitted: [], stampsUpdate: true })
    await saver.flush(page.id)
  }

  /** An editor reports the same text again after it took over a change from elsewhere. */
  function changesNothing(change: Change<Document>): boolean {
    const fields = Object.keys(change).filter(field => !['id', 'updateId', 'updatedAt'].includes(field))
    return fields.length === 1 && fields[0] === 'content' && change.content === latestContent(change.id)
  }

  /** The content of a page, with what was typed and is not in the window's copy yet. */
  function latestContent(pageId: string): string | undefined {
    return saver.waiting(pageId)?.fields.content ?? pages.get(pageId)?.content
  }

  /** Changes the window's copy, and reads tasks, labels and links from it again. */
  function commit(change: Change<Document>): void {
    if (!pages.get(change.id)) return
    const page = pages.merge(change)
    const isRewritten = change.content !== undefined || change.yamlHeader !== undefined
    if (isRewritten || change.archived !== undefined) postprocess(page)
  }

  function commitTyped({ fields, uncommitted, stampsUpdate }: PageEdit): void {
    const typed = Object.fromEntries(uncommitted.map(field => [field, fields[field]]))
    commit({ id: fields.id, ...typed, ...(stampsUpdate && { updatedAt: now() }) })
  }

  async function store({ vaultId, fields, stampsUpdate }: PageEdit): Promise<void> {
    const { Documents } = services.workers.database
    const { id, content } = fields
    if (Object.keys(fields).length === 1)
      return receiveContent(id, undefined, (await Documents.retrieve(vaultId, id))?.content)

    const { updatedAt: _given, ...entity } = toStoredFields(fields)
    if (stampsUpdate) Object.assign(entity, { updatedAt: now() })
    if (content !== undefined) {
      const unanswered = bases.sentOf(id)
      if (unanswered !== undefined && unanswered !== content) {
        await repeatSave(vaultId, id, unanswered, bases.baseOf(id))
        bases.moveOn(id, unanswered)
      }
      bases.send(id, content)
    }
    const basedOn = content === undefined ? undefined : bases.baseOf(id)
    const saved = await Documents.save(vaultId, { ...entity, basedOn }, { updatedAt: stampsUpdate }).catch(
      (error: unknown) => {
        if (error instanceof NoRoom) bases.takeBack(id)
        throw error
      },
    )
    if (!saved.createdAt) {
      if (content !== undefined) return saveWhole(id)
      // A browser has thrown the page away. The change is tried again until the cloud has brought the page back.
      if (pages.get(id)?.found) throw new Error(`Page ${id} is not in the database`)
      return
    }
    receiveContent(id, content, saved.content)
    markStored(id, saved)
    if (saved.filepath) void files.follow(vaultId, id)
  }

  /**
   * Repeats a save that got no answer, so that nobody knows whether it was stored. Doing it twice changes nothing, and
   * after it the next save can name this text as its base. Without that, the database might take "Tr" and "Trip" for
   * two different changes, and put both into the page.
   */
  async function repeatSave(vaultId: string, id: string, content: PageHtml, basedOn?: PageHtml): Promise<void> {
    await services.workers.database.Documents.save(vaultId, { id, content, basedOn })
  }

  /**
   * Asks the database which content it holds. This waits for its turn among the saves of the page: an answer that
   * overtook a save would bring back an older text.
   */
  function askForContent({ id, vaultId }: Document): void {
    saver.save({ vaultId, fields: { id }, uncommitted: [], stampsUpdate: false })
    void saver.flush(id)
  }

  /**
   * Takes in the text that the database holds after it was sent `sent`, or was only asked. If somebody else has changed
   * it, that change is joined with what was typed here since.
   */
  function receiveContent(id: string, sent: PageHtml | undefined, stored: PageHtml | undefined): void {
    const page = pages.get(id)
    const former = sent ?? bases.baseOf(id) ?? page?.content
    if (former === undefined || !bases.isEdited(id)) return
    if (!page || stored === undefined || stored === former) return bases.moveOn(id, former)

    services.events.emit(FLUSH_EDITORS, id)
    const typed = saver.waiting(id)?.fields.content
    const change = { id, content: mergeContent(former, typed ?? former, stored), updateId: createId() }
    bases.moveOn(id, stored)
    if (typed !== undefined) saver.save({ vaultId: page.vaultId, fields: change, uncommitted: [], stampsUpdate: true })
    commit(change)
  }

  /** Stores a whole page again, which was deleted elsewhere while somebody was typing in it here. It is private then. */
  function saveWhole(id: string): void {
    if (!pages.get(id)) return
    const page = pages.merge({ id, sharingUuid: null })
    removedIds.delete(id)
    saver.save({
      vaultId: page.vaultId,
      fields: { ...page, ...saver.waiting(id)?.fields },
      uncommitted: [],
      stampsUpdate: true,
    })
  }

  function remember(pageId: string, edit: PageEdit | null): void {
    if (!edit) bases.end(pageId)
    keep(pageId, edit)
  }

  /** Keeps for the next start what the database does not have, and the title that is being typed. */
  function keep(id: string, unstored: Pick<PageEdit, 'vaultId' | 'fields'> | null): void {
    const edit = withTypedTitle(id, unstored)
    const written = edit
      ? unsaved.keep({
          id,
          vaultId: edit.vaultId,
          fields: toStoredFields(edit.fields),
          basedOn: bases.baseOf(id),
          sent: bases.sentOf(id),
        })
      : unsaved.forget(id)
    written.catch((error: unknown) => console.error(`The changes of page ${id} are not kept`, error))
  }

  function withTypedTitle(id: string, unstored: Pick<PageEdit, 'vaultId' | 'fields'> | null) {
    const page = pages.get(id)
    const title = typedTitles.get(id)
    if (!page?.vaultId || title === undefined) return unstored
    // Of a new page the database has nothing yet.
    const known = unstored?.fields ?? (page.status === 'new' ? page : { id })
    return { vaultId: page.vaultId, fields: { ...known, title } }
  }

  /** Keeps a title while the caret is in it. An empty one, or the one that the page has, is not kept. */
  function keepTitle(id: string, title: string): void {
    const page = pages.get(id)
    if (page && title && title !== page.title) typedTitles.set(id, title)
    else if (!typedTitles.delete(id)) return
    const fields = saver.unstored(id)
    keep(id, page?.vaultId && fields ? { vaultId: page.vaultId, fields } : null)
  }

  /**
   * Stores the changes in these vaults that an earlier window could not (see `UnsavedEdits`). Each is tried once, when the
   * vaults are `readable`. They are listed before, since changes of this window may join them.
   */
  async function recoverEdits(vaultIds: readonly string[], readable?: Promise<unknown>): Promise<void> {
    const edits = await unsaved.list()
    await readable
    for (const edit of edits) {
      try {
        if (vaultIds.includes(edit.vaultId)) await recover(edit)
        await unsaved.forget(edit.id)
      } catch (error) {
        console.error(`The last changes of page ${edit.id} could not be recovered`, error)
      }
    }
  }

  /**
   * Puts the pages back after the browser has thrown the database away. Each names its own text as its base. So if
   * another tab was faster, and somebody has typed there since, that is not taken back.
   */
  async function storeAgain(): Promise<void> {
    const vaultId = useKnownVaults().activeVaultId
    // Of some pages only the head has arrived. Without their texts they would be stored as empty ones.
    const isWhole = (page: Document) => page.content !== undefined && !page.awaitsText && page.status !== 'new'
    const known = pages.list.filter(page => page.vaultId === vaultId && isWhole(page))
    const records = known.map(page => ({ ...toStoredFields(page), basedOn: page.content }))
    if (vaultId) await storeMissing(services.workers.database, 'documents', vaultId, records)
  }

  async function recover({ id, vaultId, fields, basedOn, sent }: UnsavedEdit): Promise<void> {
    const { Documents } = services.workers.database
    const stored = await Documents.retrieve(vaultId, id)
    const isWholePage = fields.createdAt !== undefined
    if (stored ? isMatch(stored, fields) : !isWholePage) return
    if (stored && sent !== undefined) await repeatSave(vaultId, id, sent, basedOn)
    await Documents.save(vaultId, { ...fields, basedOn: sent ?? basedOn })
  }

  function markStored(pageId: string, { filepath, fileNumber }: Partial<StoredDocument>): void {
    const page = pages.get(pageId)
    if (!page) return
    if (page.status === 'creating') {
      services.tracking.trackEvent('document', {
        action: page.template ? 'create-template' : 'create',
        entity_id: pageId,
      })
    }
    const isMoved = (filepath && filepath !== page.filepath) || fileNumber !== page.fileNumber
    if (isMoved || page.status !== 'created')
      pages.set({ ...page, status: 'created', filepath: filepath ?? page.filepath, fileNumber })
  }

  /** An error in the reading of tasks, labels and links must not keep the page from being saved. */
  function postprocess(page: Change<Document>): void {
    try {
      services.entities.page.postprocess(page)
    } catch (error) {
      console.error(`The content of page ${page.id} could not be read`, error)
    }
  }

  function reportFailure(pageId: string, error: unknown): void {
    console.error(`Page ${pageId} could not be saved`, error)
    // While this browser can store nothing at all, or waits for the passphrase, a message says so all the time.
    if (useStorageStore().trouble || services.encryption.isLocked) return
    services.serviceRegistry.emit(ServiceKey.TOAST, 'message', {
      message: 'A page could not be saved. Your changes are kept and saved as soon as possible.',
    })
  }

  /**
   * Saves what was typed without waiting for a pause, in one page or in all. When this returns, the window's copies
   * hold it. When its promise resolves, the database has it, or has refused it for now.
   */
  function flush(pageId?: string): Promise<void> {
    services.events.emit(FLUSH_EDITORS, pageId)
    return saver.flush(pageId)
  }

  return { saver, unsaved, files, bases, update, keepTitle, flush, askForContent, saveWhole, recoverEdits, storeAgain }
}
/** Not yet where encryption was just switched on by another device. */
function hasSealedPages(): boolean {
  return Boolean(useUserStore().user?.heldKeys?.keySetId)
}

export type PageSaving = ReturnType<typeof createPageSaving>

export function now(): string {
  return new Date().toISOString()
}
