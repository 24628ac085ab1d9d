import { stringHash } from '../stringHash'

/** Which record a file or folder of a vault belongs to. */
export interface FileOwner {
  /** Of the record. */
  id: string
  filepath: string
  /** The time that the file got when it was last written or read here. With another one, somebody has changed it. */
  updatedAt?: string
  /** Of what the file of a page held then. By this an old text is known, whatever time its file has. */
  digest?: FileDigest
  /** The cloud had not got all that the file held. */
  isUnsent?: boolean
}

export interface FileDigest {
  text: number
  /** Of the front matter. */
  header: number
}

export function digestOf(text: string, header: string): FileDigest {
  return { text: stringHash(text), header: stringHash(header) }
}

/** The owners of all files of a vault, as one of its databases knew them. */
export interface FileOwners {
  /** Names the database. While that is still there, what it does not have was deleted. */
  database: string
  owners: FileOwner[]
}
