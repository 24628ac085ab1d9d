import type { FileOutcome } from '@/shared/vaultFolder'

/** The host's file operations for one kind of files. */
export interface DeviceIO<Entity> {
  create(entity: Entity): Promise<FileOutcome>
  createBatch(vaultId: string, entities: Entity[]): Promise<FileOutcome[]>
  update(mods: Entity, oldObj: Entity): Promise<FileOutcome>
  delete(entity: Entity): Promise<FileOutcome>
}

export interface Serializer<Row, Entity> {
  /** Null for a record that has no file. */
  serialize(record: Row): Entity | null
}

/** Brings the files of records up to date. A record without a file needs nothing, and its outcome is null. */
export interface RecordWriter<Row> {
  create(record: Row): Promise<FileOutcome | null>
  /** One outcome a record, in their order. */
  createBatch(vaultId: string, records: Row[]): Promise<(FileOutcome | null)[]>
  /** `stored` is the record as its file has it. */
  update(record: Row, stored: Row): Promise<FileOutcome | null>
  delete(record: Row): Promise<FileOutcome | null>
}

/** Hands records to the host as files. */
export class DeviceEntityWriter<Row, Entity = unknown> implements RecordWriter<Row> {
  constructor(
    private readonly io: DeviceIO<Entity>,
    private readonly serializer: Serializer<Row, Entity>,
  ) {}

  async create(record: Row): Promise<FileOutcome | null> {
    const entity = this.serializer.serialize(record)
    return entity && this.io.create(entity)
  }

  async createBatch(vaultId: string, records: Row[]): Promise<(FileOutcome | null)[]> {
    const entities = records.map(record => this.serializer.serialize(record))
    const existing = entities.filter(entity => entity !== null)
    const outcomes = existing.length > 0 ? await this.io.createBatch(vaultId, existing) : []
    const remaining = outcomes.values()
    return entities.map(entity => (entity === null ? null : (remaining.next().value ?? null)))
  }

  async update(record: Row, stored: Row): Promise<FileOutcome | null> {
    const entity = this.serializer.serialize(record)
    const old = this.serializer.serialize(stored)
    if (entity === null) return null
    return old === null ? this.io.create(entity) : this.io.update(entity, old)
  }

  async delete(record: Row): Promise<FileOutcome | null> {
    const entity = this.serializer.serialize(record)
    return entity && this.io.delete(entity)
  }
}
