/** A record in the form in which the host writes it to the vault folder. */
export interface FileEntity {
  vaultId: string
  filepath: string
  /** The markdown body. */
  content?: string
  /** The front matter, with the one last read from the file under `yamlHeader`. */
  metadata: Record<string, unknown>
  kind?: string
}

/** Hands a record to the host as a file. */
export interface DeviceEntityWriter<Row> {
  create(record: Row): Promise<unknown>
  createBatch(vaultId: string, records: Row[]): Promise<unknown>
  update(record: Row, stored: Row): Promise<unknown>
  delete(record: Row): Promise<unknown>
}
