import { openDB, type DBSchema, type IDBPDatabase, type IDBPObjectStore } from 'idb'
import { escapeText } from '@/shared/pageHtml/escapeHtml'
import type { PageHtml, StoredDocument } from '@/shared/records'
import type { EditSeal } from '../account/WindowEncryption'
import type { Change } from '../records/changes'
import { applyDifference, differenceFrom, type TextDifference } from './similarText'

/** The changes of a page of which nobody knows yet whether the database has them. */
export interface UnsavedEdit {
  /** The id of the page. */
  id: string
  vaultId: string
  fields: Change<StoredDocument>
  /**
   * `basedOn` is the content from which the changes began. `sent` was on its way to the database, which may have stored
   * it or not.
   */
  basedOn?: PageHtml
  sent?: PageHtml
}
/**
 * The three texts of a page hardly differ. So only the one in `fields` is written down whole, and of the others what is
 * different.
 */
interface PackedEdit extends Omit<UnsavedEdit, 'basedOn' | 'sent'> {
  basedOn?: PageHtml | TextDifference
  sent?: PageHtml | TextDifference
}
/** Older versions kept what was typed for a page whose text was not there yet. */
interface UnsavedLines extends Pick<UnsavedEdit, 'id' | 'vaultId'> {
  lines: string
}
/** Changes in an encrypted vault are kept encrypted. */
type Kept<Edit> = Edit | (Pick<UnsavedEdit, 'id' | 'vaultId'> & { sealed: string })

interface Schema extends DBSchema {
  edits: { key: string; value: Kept<PackedEdit | UnsavedLines> }
}
/** Milliseconds. */
const REOPEN_PAUSE = 1000

type Edits = IDBPObjectStore<Schema, ['edits'], 'edits', 'readwrite'>

/**
 * Keeps every change on this device from the moment it is made until the database has stored it.
 *
 * `keep` takes all unsaved changes of a page, each time that there are new ones, and `forget` is called when they are
 * stored. `list` gives what is left to the next start of the window.
 *
 * Example: while "Trip" is being typed in, the browser is killed. The last words had not reached the database, which
 * waits for a pause in the typing, since it converts the page, indexes it and writes a file. The next start finds the
 * words here and stores them.
 */
export class UnsavedEdits {
  private database: IDBPDatabase<Schema> | null = null
  /** What is still on its way to the disk, or was refused. By the id of its page. */
  private readonly unkept = new Map<string, UnsavedEdit>()
  private opening = this.open().catch((error: unknown) => {
    console.error('Unsaved edits cannot be kept on this device', error)
  })

  constructor(
    /** Undefined for a vault that is not encrypted; null while its keys are locked, or still unknown to this device. */
    private readonly sealOf: (vaultId: string) => EditSeal | null | undefined,
    /** Whether this device has encrypted its pages. Until then changes need no better protection than these have. */
    private readonly hasSealedPages: () => boolean = () => true,
  ) {}

  async keep(edit: UnsavedEdit): Promise<void> {
    const { id, vaultId } = edit
    this.unkept.set(id, edit)
    const seal = this.sealOf(vaultId)
    if (seal === null && this.hasSealedPages()) return
    const packed = pack(edit)
    await this.write(edits => edits.put(seal ? { id, vaultId, sealed: seal.seal(packed) } : packed))
    if (this.unkept.get(id) === edit) this.unkept.delete(id)
  }

  /** Whether the next start would find every change. */
  get areKept(): boolean {
    return this.unkept.size === 0
  }

  /** For changes that found no room on the disk before. */
  async keepAgain(): Promise<void> {
    await Promise.all([...this.unkept.values()].map(edit => this.keep(edit)))
  }

  forget(id: string): Promise<void> {
    this.unkept.delete(id)
    return this.write(edits => edits.delete(id))
  }

  /** Without the changes of locked vaults, which wait until the vault is unlocked. */
  async list(): Promise<UnsavedEdit[]> {
    return (await this.read()).map(edit => ('lines' in edit ? pageOf(edit) : unpack(edit)))
  }

  /** How many pages of these vaults have such changes, locked or not. */
  async count(vaultIds: readonly string[]): Promise<number> {
    await this.opening
    const edits = [...this.unkept.values(), ...((await this.database?.getAll('edits')) ?? [])]
    return new Set(edits.flatMap(({ id, vaultId }) => (vaultIds.includes(vaultId) ? id : []))).size
  }

  private async read(): Promise<(PackedEdit | UnsavedLines)[]> {
    await this.opening
    return ((await this.database?.getAll('edits')) ?? []).flatMap(kept => {
      const seal = this.sealOf(kept.vaultId)
      if (seal === null) return []
      if (!('sealed' in kept)) return kept
      // These changes are encrypted, but the vault is not, or is gone: nothing can open them any more. An edit without
      // changes is answered, so that they are forgotten.
      return seal ? (seal.open(kept.sealed) as PackedEdit | UnsavedLines) : { ...kept, fields: { id: kept.id } }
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

  /**
   * The browser closes the database when the disk is full, for example. Changes that are to be kept wait until it can
   * be opened again.
   */
  private async reopen(): Promise<void> {
    while (!this.database) {
      await new Promise(resolve => setTimeout(resolve, REOPEN_PAUSE))
      await this.open().catch(() => {})
    }
  }

  /**
   * If the database is open, everything is handed to it before this returns. A window that is closing does not get to
   * do more.
   */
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

/** The lines become a page of their own. */
function pageOf({ id, vaultId, lines }: UnsavedLines): UnsavedEdit {
  const content = lines.split('\n').map(line => `<p>${escapeText(line)}</p>`)
  const time = new Date().toISOString()
  const fields = { id, title: '', content: content.join(''), projectId: null, createdAt: time, updatedAt: time }
  return { id, vaultId, fields }
}
