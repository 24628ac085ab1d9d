/** What a parser is given: a record's body under `content`, with the record's own fields. */
export interface ParserInput {
  id?: string
  vaultId: string
  filepath?: string | null
  type?: string
  content: string
}

/** Turns the bodies of records into another form, one text a record. */
export interface RecordParser {
  parse(record: ParserInput): Promise<string | undefined>
  parseBatch(vaultId: string, records: ParserInput[]): Promise<string[]>
}
