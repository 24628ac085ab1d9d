/** The kinds of sealed records. */
export const DatagramType = {
  DOCUMENT: 'datagram:document',
  VIEW: 'datagram:view',
  INTEGRATION: 'datagram:integration',
  FOLDER: 'datagram:folder',
  IMAGE_OBJECT: 'datagram:image-object',
  IMAGE_DATA: 'datagram:image',
  VERSION: 'datagram:version',
  NONE: 'none',
} as const
export type DatagramType = (typeof DatagramType)[keyof typeof DatagramType]

/** Seals the fields of a record before it is stored, and opens them when it is read. */
export interface FieldEncryption {
  readonly sealedFields: readonly string[]
  shouldEncrypt(vaultId: string): boolean | Promise<boolean>
  /** The record as it is stored. The key is the one on the record. */
  encryptContent<Row extends { id: string }>(vaultId: string, record: Row, stored: Row | null): Promise<Row>
  /** One result a record, in the order given. */
  encryptContentBulk<Row extends { id: string }>(vaultId: string, records: Row[]): Promise<Row[]>
  /** One result a record, in the order given; records without sealed data come back as they are. */
  decryptData<Row extends { id: string }>(vaultId: string, records: Row[]): Promise<Row[]>
  /** A new key for one record, sealed to the user's keys; null where nothing is sealed. */
  createEncryptionKey(): Promise<string | null>
  hasEncryptableProperties(record: object): boolean
  clearEncryptedProperties<Row extends object>(record: Row): Row
  isIntegrationEncryptable(type: string): boolean
}
