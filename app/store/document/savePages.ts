import { isMatch } from 'lodash-es'
import type { AppServices } from '@/services'
import { ServiceKey } from '@/shared/constants'
import { createId } from '@/shared/createId'
import { mergeContent } from '@/shared/pageHtml/merge/mergeContent'
import type { Document, PageHtml } from '@/shared/records'
import type { Change } from '../records/changes'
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

/** How a change of a page reaches the window's copy, what is derived from its content, and the database. */
export function createPageSaving(services: AppServices, tables: PageTables, { textOf }: Pick<PageLoading, 'textOf'>) {
  const { pages } = tables
  const bases = new PageBases()
  const unsaved = new UnsavedEdits(vaultId => {
    const { encryption } = services
    const isSealed = useKnownVaults().byId(vaultId)?.type === 'remote' && encryption.isEncryptionEnabled()
    return isSealed ? encryption.editSeal : undefined
  })
  const files = new FilesOnTheWay(services)
  const saver = new PageSaver({ commit: commitTyped, store, remember, onFailure: reportFailure })

  async function update({ meta, ...change }: PageChange): Promise<void> {
    const page = pages.get(change.id)
    const vaultId = page?.vaultId ?? useKnownVaults().activeVaultId
    if (!page || !vaultId || changesNothing(change)) return

    const stampsUpdate = !meta?.omitUpdate
    if (page.status === 'new') return create(vaultId, page, change)

    if ('content' in change) {
      // A new text has to name the one that it began from.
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

  /** The first save takes the whole page along; what is changed meanwhile follows it. */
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

  /** With what was typed and is not in the window's copy yet. */
  function latestContent(pageId: string): string | undefined {
    return saver.waiting(pageId)?.fields.content ?? pages.get(pageId)?.content
  }

  /** Whoever reads the page next finds its tasks, labels and links as they are now. */
  function commit(change: Change<Document>): void {
    if (!pages.get(change.id)) return
    const page = pages.merge(change)
    const isRewritten = change.content !== undefined || change.yamlHeader !== undefined
    // What a page holds is not read while it lies in the archive.
    if (isRewritten || change.archived === false) postprocess(page)
  }

  function commitTyped({ fields, uncommitted, stampsUpdate }: PageEdit): void {
    const typed = Object.fromEntries(uncommitted.map(field => [field, fields[field]]))
    commit({ id: fields.id, ...typed, ...(stampsUpdate && { updatedAt: now() }) })
  }

  async function store({ vaultId, fields, stampsUpdate }: PageEdit): Promise<void> {
    const { Documents } = services.workers.database
    const { id, content } = fields
    if (Object.keys(fields).length === 1)
      return takeContent(id, undefined, (await Documents.retrieve(vaultId, id))?.content)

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
    const saved = await Documents.save(vaultId, { ...entity, basedOn }, { updatedAt: stampsUpdate })
    if (!saved.createdAt) return content === undefined ? undefined : saveWhole(id)
    takeContent(id, content, saved.content)
    markStored(id, saved.filepath)
    if (saved.filepath) void files.follow(vaultId, id)
  }

  /**
   * Of a save without an answer nobody knows whether it was stored. Done once more it changes nothing, and what was typed
   * since can go on from it; joined with it instead, half a word would stand beside the whole one.
   */
  async function repeatSave(vaultId: string, id: string, content: PageHtml, basedOn?: PageHtml): Promise<void> {
    await services.workers.database.Documents.save(vaultId, { id, content, basedOn })
  }

  /** In its turn among the saves of the page, so that no answer is older than the one before. */
  function askForContent({ id, vaultId }: Document): void {
    saver.save({ vaultId, fields: { id }, uncommitted: [], stampsUpdate: false })
    void saver.flush(id)
  }

  /** The database holds `stored` after it was sent `sent`, or nothing. What was typed since goes on from there. */
  function takeContent(id: string, sent: PageHtml | undefined, stored: PageHtml | undefined): void {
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

  /** A page that is being typed in outlives its deletion elsewhere. */
  function saveWhole(id: string): void {
    const page = pages.get(id)
    if (!page) return
    saver.save({
      vaultId: page.vaultId,
      fields: { ...page, ...saver.waiting(id)?.fields },
      uncommitted: [],
      stampsUpdate: true,
    })
  }

  function remember(pageId: string, edit: PageEdit | null): void {
    if (!edit) bases.end(pageId)
    const written = edit
      ? unsaved.keep({
          id: pageId,
          vaultId: edit.vaultId,
          fields: toStoredFields(edit.fields),
          basedOn: bases.baseOf(pageId),
          sent: bases.sentOf(pageId),
        })
      : unsaved.forget(pageId)
    written.catch((error: unknown) => console.error(`The changes of page ${pageId} are not kept`, error))
  }

  /** Stores what an earlier window could not, in whichever of the given vaults it belongs. */
  async function recoverEdits(vaultIds: readonly string[]): Promise<void> {
    for (const edit of await unsaved.list()) {
      try {
        if (vaultIds.includes(edit.vaultId)) await recover(edit)
        await unsaved.forget(edit.id)
      } catch (error) {
        console.error(`The last changes of page ${edit.id} could not be recovered`, error)
      }
    }
  }

  /** After the browser has thrown the database away. Another tab may have been faster, and its person be writing. */
  async function storeAgain(): Promise<void> {
    const vaultId = useKnownVaults().activeVaultId
    // Of some there is only the head here: without their texts they would be stored as empty.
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

  function markStored(pageId: string, filepath: string | null | undefined): void {
    const page = pages.get(pageId)
    if (!page) return
    if (page.status === 'creating') {
      services.tracking.trackEvent('document', {
        action: page.template ? 'create-template' : 'create',
        entity_id: pageId,
      })
    }
    const isChanged = page.status !== 'created' || (filepath && filepath !== page.filepath)
    if (isChanged) pages.set({ ...page, status: 'created', filepath: filepath ?? page.filepath })
  }

  /** What cannot be read from a page's content must not keep the page from being saved. */
  function postprocess(page: Change<Document>): void {
    try {
      services.entities.page.postprocess(page)
    } catch (error) {
      console.error(`The content of page ${page.id} could not be read`, error)
    }
  }

  function reportFailure(pageId: string, error: unknown): void {
    console.error(`Page ${pageId} could not be saved`, error)
    // It is said for as long as it lasts.
    if (useStorageStore().trouble) return
    services.serviceRegistry.emit(ServiceKey.TOAST, 'message', {
      message: 'A page could not be saved. Your changes are kept and saved as soon as possible.',
    })
  }

  /** When this returns, the window's copies are complete; when it resolves, the database was told. */
  function flush(pageId?: string): Promise<void> {
    services.events.emit(FLUSH_EDITORS, pageId)
    return saver.flush(pageId)
  }

  return { saver, files, bases, update, flush, askForContent, saveWhole, recoverEdits, storeAgain }
}
export type PageSaving = ReturnType<typeof createPageSaving>

export function now(): string {
  return new Date().toISOString()
}
