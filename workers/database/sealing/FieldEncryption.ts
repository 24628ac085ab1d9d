/** Encrypts ("seals") the fields of a record before it is stored, and decrypts ("opens") them when it is read. */
export interface FieldEncryption {
  shouldEncrypt(vaultId: string): boolean | Promise<boolean>
  /** The record as it is stored. The key is the one on the record. */
  encryptContent<Row extends { id: string }>(vaultId: string, record: Row, stored: Row | null): Promise<Row>
  /** One result a record, in the order given. */
  encryptContentBulk<Row extends { id: string }>(vaultId: string, records: Row[]): Promise<Row[]>
  /** One result a record, in the order given; records without sealed data come back as they are. */
  decryptData<Row extends { id: string }>(vaultId: string, records: Row[]): Promise<Row[]>
  /** A new key for one record, itself encrypted with the user's keys. Null where nothing is encrypted. */
  createEncryptionKey(): Promise<string | null>
  hasEncryptableProperties(record: object): boolean
  clearEncryptedProperties<Row extends object>(record: Row): Row
  isIntegrationEncryptable(type: string): boolean
}
