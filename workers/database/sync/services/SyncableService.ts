import type { ChangeType } from '@/shared/records'
import type { BaseIndexedDB } from '../../base/BaseIndexedDB'
import type { CommonFields } from '../../base/Fields'
import type { CloudState } from '../protocol/cloudStates'
import type { CloudWrapper } from '../protocol/CloudWrapper'
import type { Arrival, Held, Pull } from '../pull/Arrival'
import type { OpenedRow } from '../pull/decryptIncomingData'
import type { Twins } from '../pull/findTwins'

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

/**
 * What a table does of its own when its rows arrive from the cloud. `receiveRows` tells when. Each gets the service itself,
 * too.
 */
export interface ArrivalSteps {
  /** Its deletions are applied before its new rows are stored. */
  deletesFirst?: boolean
  /** In which groups rows are stored, one after the other. `known` has those that this device has had. */
  inGroups?(rows: SyncedRecord[], known: ReadonlyMap<string, unknown>): Iterable<SyncedRecord[]>
  /** Records that are the same as arriving ones, but have other ids. `comingIds` are all that this pull brings. */
  findSame?(pull: Pull, service: SyncableService, rows: SyncedRecord[], comingIds: string[]): Promise<Twins>
  /** Moves files that lie where those of the rows belong. Answers whether there were some. */
  makeRoom?(pull: Pull, service: SyncableService, rows: SyncedRecord[], twins: Twins): Promise<boolean>
  /** The ids of stored records that are of the same day as these. */
  listOfDays?(pull: Pull, service: SyncableService, rows: SyncedRecord[]): Promise<string[]>
  /** Changes what was decided for one row. */
  settle?(pull: Pull, held: Held, arrival: Arrival, row: OpenedRow | null): Promise<Arrival>
  /** Makes one record of those that are of one day. */
  joinDays?(pull: Pull, arrivals: Arrival[]): Promise<void>
  /** When it is known which records were merged into others. */
  beforeStoring?(pull: Pull, arrivals: Arrival[]): Promise<void>
  /** Gets the ids of records that were merged, with those of the records into which they were. */
  afterStoring?(pull: Pull, mergedInto: ReadonlyMap<string, string>): Promise<void>
}

/** One synced table. */
export interface SyncableService extends ArrivalSteps {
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
  prevails?(stored: SyncedRecord, row: SyncedRecord, state: CloudState): boolean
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
