import type { ChangeType } from '@/shared/records'
import type { BaseIndexedDB } from '../../base/BaseIndexedDB'
import type { CommonFields } from '../../base/Fields'
import type { CloudWrapper } from '../protocol/CloudWrapper'

/** A record of any table that is synced. */
export interface SyncedRecord extends CommonFields {
  [field: string]: unknown
}

/** A change that is about to be sent. A `filter` may alter it. */
export interface LocalChange {
  type: ChangeType
  key: string
  /** As it is stored at this moment; null when it is deleted. */
  obj: SyncedRecord | null
  /** The fields that an update has changed. */
  fields: string[]
  /** Of an image: its bytes, or its sealed text. */
  data?: Uint8Array | string
  /** The cloud lost the record when a backup was put back. */
  isLost?: boolean
  /** The cloud would refuse it for its size. */
  isTooLarge?: boolean
}

/** One synced table. */
export interface SyncableService {
  /** The name of the table in requests to the backend that load several tables at once. */
  eventName: string
  tableName: string
  service: CloudWrapper
  indexedDB: BaseIndexedDB<SyncedRecord>
  /** Its records are sealed with the account's keys, if there are any. */
  isEncryptableInProtocol: boolean
  /** Fields that each device has for itself, beside those that every record has so: neither sent nor received. */
  ownFields?: readonly string[]
  /** Fields that are sent along with a change, but not by themselves. */
  quietFields?: readonly string[]
  /**
   * Two people can write in one of these records at the same time. Of each this device remembers what it says in the
   * cloud (`CloudState.row`).
   */
  keepsRows?: boolean
  /**
   * Texts without versions, with a separator. When two devices have changed one, both texts are kept, one behind the
   * other.
   */
  joinedTexts?: Readonly<Record<string, string>>
  /** The field that names the folder in which a record lies. */
  parentField?: string
  /** Whether a record of an encrypted vault is stored in the clear, such as an image of a published page. */
  staysOpen?(record: SyncedRecord): Promise<boolean>
  /** Whether the change is sent. */
  filter?(change: LocalChange): boolean | Promise<boolean>
  /** Whether a row of the cloud, or with null its deletion, concerns this device. */
  takes?(stored: SyncedRecord | null, row: SyncedRecord | null): boolean
  /** Whether the row replaces all that was changed here, or was lost in the cloud. */
  prevails?(stored: SyncedRecord, row: SyncedRecord): boolean
  /**
   * A backup has brought back a record that this device knows as deleted. Deletes it again in the cloud, unless somebody
   * has used it after that revision, and answers whether it is gone. Without this the deletion is sent as any other.
   */
  deleteAgain?(id: string, lastRevision: number): Promise<boolean>
  /** Before deletions of the cloud are applied. */
  onRemoteDelete?(ids: string[]): Promise<void>
  /** After rows of the cloud were applied: the ids of these, and of the records into which some were merged. */
  onRemoteFetch?(ids: string[]): Promise<void>
  /** The cloud has taken the change. */
  onComplete?(change: LocalChange): Promise<void>
}

/** The protocol reads and writes the records of every table alike. */
export function asSynced<Row extends { id: string }>(repository: BaseIndexedDB<Row>): BaseIndexedDB<SyncedRecord> {
  return repository
}
