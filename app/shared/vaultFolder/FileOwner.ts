/** Which record a file or folder of a vault belongs to. */
export interface FileOwner {
  /** Of the record. */
  id: string
  filepath: string
  /** The time that the file got when it was last written or read here. With another one, somebody has changed it. */
  updatedAt?: string
}

/** The owners of all files of a vault, as one of its databases knew them. */
export interface FileOwners {
  /** Names the database. While that is still there, what it does not have was deleted. */
  database: string
  owners: FileOwner[]
}
