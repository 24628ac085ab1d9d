import { openDB, type DBSchema, type IDBPDatabase, type IDBPObjectStore } from 'idb'
import type { PageHtml, StoredDocument } from '@/shared/records'
import type { EditSeal } from '../account/WindowEncryption'
import type { Change } from '../records/changes'
import { applyDifference, differenceFrom, type TextDifference } from './similarText'

/** What a page's last changes were when nobody knew yet whether the database had them. */
export interface UnsavedEdit {
  /** The page's. */
  id: string
  vaultId: string
  fields: Change<StoredDocument>
  /** The content from which the changes began, and one that was on its way and may have been stored after all. */
  basedOn?: PageHtml
  sent?: PageHtml
}
/** Of the three texts of a page, which hardly differ, only one is written down whole. */
interface PackedEdit extends Omit<UnsavedEdit, 'basedOn' | 'sent'> {
  basedOn?: PageHtml | TextDifference
  sent?: PageHtml | TextDifference
}
/** Of an encrypted vault nothing is kept in the clear. */
type KeptEdit = PackedEdit | (Pick<UnsavedEdit, 'id' | 'vaultId'> & { sealed: string })

interface Schema extends DBSchema {
  edits: { key: string; value: KeptEdit }
}
/** Milliseconds. */
const REOPEN_PAUSE = 1000

type Edits = IDBPObjectStore<Schema, ['edits'], 'edits', 'readwrite'>

/**
 * Keeps every change from the moment it is made until the database has stored it, so that a window that is killed in
 * between loses nothing. The database itself waits for a pause in the typing: it converts, indexes and writes a file.
 */
export class UnsavedEdits {
  private database: IDBPDatabase<Schema> | null = null
  private opening = this.open().catch((error: unknown) => {
    console.error('Unsaved edits cannot be kept on this device', error)
  })

  constructor(
    /** Undefined for a vault that is not encrypted; null while its keys are locked. */
    private readonly sealOf: (vaultId: string) => EditSeal | null | undefined,
  ) {}

  async keep(edit: UnsavedEdit): Promise<void> {
    const { id, vaultId } = edit
    const seal = this.sealOf(vaultId)
    if (seal === null) return
    const packed = pack(edit)
    await this.write(edits => edits.put(seal ? { id, vaultId, sealed: seal.seal(packed) } : packed))
  }

  forget(pageId: string): Promise<void> {
    return this.write(edits => edits.delete(pageId))
  }

  /** Those of locked vaults wait until they are unlocked. */
  async list(): Promise<UnsavedEdit[]> {
    await this.opening
    return ((await this.database?.getAll('edits')) ?? []).flatMap(kept => {
      const seal = this.sealOf(kept.vaultId)
      if (seal === null) return []
      if (!('sealed' in kept)) return unpack(kept)
      // Without a seal the vault is gone, or has left the cloud.
      return seal ? unpack(seal.open(kept.sealed) as PackedEdit) : { ...kept, fields: { id: kept.id } }
    })
  }

  private async open(): Promise<void> {
    this.database = await openDB<Schema>('velnor-unsaved-edits', 1, {
      upgrade: database => void database.createObjectStore('edits', { keyPath: 'id' }),
      terminated: () => {
        this.database = null
        this.opening = this.reopen()
      },
    })
  }

  /** The browser has closed it, as it does when the disk is full. What is to be kept waits. */
  private async reopen(): Promise<void> {
    while (!this.database) {
      await new Promise(resolve => setTimeout(resolve, REOPEN_PAUSE))
      await this.open().catch(() => {})
    }
  }

  /** Once the database is open, everything is sent before this returns: the window may be closing. */
  private async write(change: (edits: Edits) => Promise<unknown>): Promise<void> {
    if (!this.database) await this.opening
    const transaction = this.database?.transaction('edits', 'readwrite', { durability: 'relaxed' })
    if (!transaction) return
    const written = change(transaction.store)
    transaction.commit()
    await Promise.all([written, transaction.done])
  }
}

function pack({ basedOn, sent, ...edit }: UnsavedEdit): PackedEdit {
  const { content } = edit.fields
  const packText = (text?: PageHtml) =>
    text === undefined || content === undefined ? text : differenceFrom(content, text)
  return { ...edit, basedOn: packText(basedOn), sent: packText(sent) }
}

function unpack({ basedOn, sent, ...edit }: PackedEdit): UnsavedEdit {
  const unpackText = (text?: PageHtml | TextDifference) =>
    typeof text === 'object' ? applyDifference(edit.fields.content ?? '', text) : text
  return { ...edit, basedOn: unpackText(basedOn), sent: unpackText(sent) }
}
