import type { AlongWith, IncomingChange, OutgoingChange } from '../changeSets/changes'

/** What a protocol remembers of an endpoint, in fields of its own. */
export interface PersistedContext {
  nodeID: number
  save: () => Promise<void>
}

/** All or none. A failure ends the connection. */
export type ApplyIncoming = (changes: IncomingChange[], alongWith?: AlongWith) => Promise<void>

export type MarkAccepted = () => Promise<void>

/** A finite delay brings a whole new sync call; anything else ends the connection. */
export type SyncFailed = (error: unknown, again?: number) => void

/** The connection stays, and is handed local changes as they are made. */
export interface Continuation {
  react(changes: OutgoingChange[], markAccepted: MarkAccepted): void
  disconnect(): void | Promise<void>
}

export interface SyncCall {
  context: PersistedContext
  /** What the endpoint has not accepted yet. */
  changes: OutgoingChange[]
  applyIncoming: ApplyIncoming
  markAccepted: MarkAccepted
  syncDone: (continuation: Continuation) => void
  syncFailed: SyncFailed
}

/** How to talk to an endpoint. The engine does everything else. */
export interface ISyncProtocol {
  /** Whose changes are handed over. */
  tables: readonly string[]
  /** So many records at most are handed over at a time. */
  slice: number
  sync(call: SyncCall): void | Promise<void>
}
