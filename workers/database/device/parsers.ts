import type { ConvertedRecord } from '@/shared/bus/requests/utils'
import type { WorkerContext } from '../context'

/** Turns the bodies of records into another form, one text a record. */
export interface RecordParser {
  /** The body stands under `content`, beside the record's own fields. */
  parse(record: ConvertedRecord): Promise<string | undefined>
  parseBatch(vaultId: string, records: ConvertedRecord[]): Promise<string[]>
}

/** Page HTML to the markdown of its file. */
export class HtmlParser implements RecordParser {
  constructor(private readonly context: WorkerContext) {}

  async parse(record: ConvertedRecord): Promise<string | undefined> {
    const request = { vaultId: record.vaultId ?? '', entity: [record], callerContext: 'html/parse' }
    return (await this.context.invoke('utils', 'utils parse html to md', request))[0]
  }

  parseBatch(vaultId: string, records: ConvertedRecord[]): Promise<string[]> {
    const request = { vaultId, entity: records, callerContext: 'html/parseBatch' }
    return this.context.invoke('utils', 'utils parse html to md', request)
  }
}

/** The markdown of a file to page HTML. */
export class MarkdownParser implements RecordParser {
  constructor(private readonly context: WorkerContext) {}

  async parse(record: ConvertedRecord): Promise<string | undefined> {
    const request = { vaultId: record.vaultId ?? '', entity: [record], callerContext: 'md/parse' }
    return (await this.context.invoke('utils', 'utils parse md to html', request))[0]
  }

  parseBatch(vaultId: string, records: ConvertedRecord[]): Promise<string[]> {
    const request = { vaultId, entity: records, callerContext: 'md/parseBatch' }
    return this.context.invoke('utils', 'utils parse md to html', request)
  }
}

/** For records whose body is the same in the database and in the file. */
export class PassThroughParser implements RecordParser {
  parse({ content }: ConvertedRecord): Promise<string | undefined> {
    return Promise.resolve(content ?? undefined)
  }

  parseBatch(_vaultId: string, records: ConvertedRecord[]): Promise<string[]> {
    return Promise.resolve(records.map(record => record.content ?? ''))
  }
}
