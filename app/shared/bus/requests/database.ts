import type { MyselfRecord, VaultItem } from '../../assistant/VaultItem'
import type { RuntimeConfig } from '../../config'
import type { RecoveryCheck, RecoveryFile, SealedKeySet } from '../../encryption/UserKeySet'
import type { DatabaseQuery, Image, Integration, LocalConflict, SaveOptions, User, Vault, Version } from '../../records'
import type { Request } from '../requests'

/** A record on its way into a table: whole, or only the fields that change. */
type RecordFields = { id: string } | { id: string; [field: string]: unknown }

/** A record as a table answers it; whoever asked knows which kind it is. */
type StoredFields = { id: string; [field: string]: unknown }

/** An absent record or result arrives as {}. */
export type Nothing = Record<string, never>

export type KeySetOutcome = 'stored' | 'has keys' | 'changed meanwhile' | 'unreachable' | 'signed out'

/** Whether a vault has left the cloud, or why not. */
export type LeavingOutcome = 'left' | 'changed meanwhile' | 'unreachable' | 'signed out'

/** The answer to the save of a page for which the disk has no room. */
export const noRoom = { id: '', hasNoRoom: true }

interface InTable {
  table: string
  /** The empty text for the tables of the configuration database. */
  vaultId?: string
}

/** What each operation of the database works with, and what it answers. */
export interface DatabaseOperations {
  /** With a cursor one page of records: the first (null) or the one after an id. */
  'database list': Request<InTable & { query?: unknown; cursor?: string | null; limit?: number }, StoredFields[]>
  /** In their order. */
  'database list ids': Request<InTable, string[]>
  /** One page of them: the records without their texts. None where texts and titles are sealed together. */
  'database list heads': Request<InTable & { cursor: string | null; limit: number }, StoredFields[]>
  /** One page of them, each with what was found in its text in place of that. Only templates come with their texts. */
  'database list read': Request<InTable & { cursor: string | null; limit: number }, StoredFields[]>
  /** The ids of the pages with a text that neither the vault's folder nor the cloud has. */
  'database list unsafe': Request<InTable, string[]>
  /** Answers when the search finds all records by their names. False if the vault is locked. */
  'database tell names': Request<InTable, boolean>
  'database list by ids': Request<InTable & { ids: string[] }, StoredFields[]>
  'database list by query': Request<InTable & { query: DatabaseQuery }, StoredFields[]>
  'database retireve': Request<InTable & { id: string }, StoredFields | null>
  'database save': Request<InTable & { entity: RecordFields; meta?: SaveOptions }, StoredFields>
  'database create bulk': Request<InTable & { entity: RecordFields[]; meta?: SaveOptions }, void>
  'database delete': Request<InTable & { entity: RecordFields | string; meta?: SaveOptions }, unknown>
  'database delete bulk': Request<InTable & { entity: RecordFields[]; meta?: SaveOptions }, void>
  'database delete batch': Request<InTable & { query: DatabaseQuery; meta?: SaveOptions }, void>
  'database archive': Request<InTable & { entity: RecordFields; meta?: SaveOptions }, unknown>
  /** `ext` with its dot. */
  'database get available filepath': Request<{ filepathBase: string; ext: string }, string>

  'database initialize': Request<{ config: RuntimeConfig }, void>
  /** False when it cannot be opened, such as on a full disk. */
  'database initialize config database': Request<unknown, boolean>
  'database initialize available vaults': Request<unknown, void>
  'database get active vault': Request<unknown, Vault | null>
  'database set active vault': Request<{ id: string }, void>
  'database get user': Request<unknown, User | null>
  'database initialize user': Request<NonNullable<User['credentials']>, User | null>

  'database initialize sync': Request<unknown, void>
  'database initialize vaults sync': Request<unknown, void>
  'database connect sync': Request<unknown, void>
  'database disconnect sync': Request<{ vault?: Pick<Vault, 'id'> }, void>
  'database register config sync protocol': Request<unknown, void>
  'database register sync protocol': Request<{ vaultId: string }, void>
  /** The vault leaves the cloud and stays on this device, once everything that others wrote in it is here. */
  'database unregister sync protocol': Request<{ vaultId: string }, LeavingOutcome>
  /** The records of cloud vaults whose last change the cloud has not got. */
  'database count unsent changes': Request<unknown, number>
  /** Where strangers read a page or a folder until the cloud has the latest change of that; empty where they can't. */
  'database get public address': Request<{ vaultId: string; table: 'documents' | 'projects'; id: string }, string>
  /** The account leaves this device with its vaults. In the cloud they stay. */
  'database logout': Request<unknown, void>
  'database connected vaults': Request<unknown, Vault[]>
  'database is vault connected': Request<{ vaultId: string }, boolean>
  /** What is asked of a locked vault is answered once it is unlocked, which may never be. */
  'database is vault locked': Request<{ vaultId: string }, boolean>

  /** Keeps a state of a page that is about to be replaced. */
  'database keep version': Request<{ vaultId: string; page: Pick<Version, 'id'> & Version['content'] }, void>

  'database delete vault': Request<{ vault: Vault }, void>
  'database load new vault': Request<{ vaultId: string }, void>
  'database load vault changes': Request<Vault, void>
  'database sync content to device': Request<{ vault: Vault }, void>
  /** The id of the vault whose missing folder this plainly is, and which has it from now on. Else an empty text. */
  'database find moved vault': Request<{ filepath: string }, string>
  /** For when the databases of vaults are about to be deleted: the host remembers whose files are whose. */
  'database note owners': Request<unknown, void>
  /** Answered when the file of a page is written, or has to be tried again later. */
  'database await file': Request<{ vaultId: string; id: string }, void>
  /** In a cloud vault a page in which somebody writes reaches its file only at a pause. */
  'database pace files': Request<{ isWriting: boolean }, void>
  /** No editor shows the page any more: its file is written at once. */
  'database leave page': Request<{ id: string }, void>
  'database remove filepath from entities': Request<{ vaultId: string }, void>
  'database mirror vault': Request<{ vault: Vault }, void>
  'file-watcher-batch': Request<{ events: unknown[] }, void>
  'convert-to-md': Request<{ contents: string[]; vaultId: string }, string[]>
  'database accept remote changes': Request<{ changes: LocalConflict[]; vaultId: string }, void>
  'database accept local changes': Request<{ changes: LocalConflict[]; vaultId: string }, void>
  /** Without a folder they come to lie at the top of the vault. */
  'database import markdown': Request<{ vaultId: string; filepaths: string[]; folderId?: string | null }, void>

  'database restore session key': Request<{ data: Uint8Array; userId: string }, boolean>
  'database did restore session key': Request<unknown, boolean>
  /** `data` is the key that was derived from the passphrase. */
  'database unlock encrypted vaults': Request<{ data: string; userId: string }, boolean>
  /** Gives the account its key set, in the cloud first, and unlocks it. */
  'database store key set': Request<{ sealed: SealedKeySet; data: string; isRecovered: boolean }, KeySetOutcome>
  /**
   * The first one seals what the window keeps of edits that are not saved yet; the others can have sealed earlier ones.
   * Null unless the keys are unlocked.
   */
  /** Whether the account's keys are open, and only those are missing that this device had before. */
  'database needs former keys': Request<unknown, boolean>
  'database get keys for edits': Request<unknown, string[] | null>
  'database enable encryption on vault': Request<{ vaultId: string }, void>
  'database enable encryption': Request<unknown, void>
  'database retrieve decrypted image': Request<{ vaultId: string; entity: Pick<Image, 'id'> }, unknown>
  'database create recovery key': Request<unknown, RecoveryFile | null>
  'database get private keys from recovery': Request<RecoveryFile, RecoveryCheck>
  'database decrypt': Request<{ data: Integration[] }, Integration[]>

  'database get relevant content': Request<{ vaultId: string; propertiesMatch: unknown }, VaultItem[]>
  'database get integration myself': Request<{ vaultId: string }, MyselfRecord>
}

/** The arguments stand under `payload`; some callers put them beside the table instead. */
type Asked<Arguments> =
  | { payload: Omit<Arguments, 'table'>; table?: string; vaultId?: string; callerContext?: string }
  | (Arguments & { payload?: undefined; callerContext?: string })

type AskedOperations = {
  [Name in keyof DatabaseOperations]: DatabaseOperations[Name] extends Request<infer Arguments, infer Reply>
    ? Request<unknown extends Arguments ? unknown : Asked<Arguments>, Reply | Nothing>
    : never
}

export interface DatabaseRequests extends AskedOperations {
  'protocol-compatibility-error': Request<undefined, Nothing>
  'database emit': Request<{ event: string; payload?: unknown }, Nothing>
}
