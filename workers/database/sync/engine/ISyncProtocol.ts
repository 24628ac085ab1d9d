import type { AlongWith, IncomingChange, OutgoingChange } from '../changeSets/changes'

export interface SyncOptions {
  /** False: a new endpoint gets nothing that was recorded before it. */
  initialUpload?: boolean
  [option: string]: unknown
}

/** What a protocol remembers of an endpoint, in fields of its own. */
export interface PersistedContext {
  nodeID: number
  save: () => Promise<void>
}

/** With `partial` the changes wait for the rest of their batch. A failure ends the connection. */
export type ApplyIncoming = (
  changes: IncomingChange[],
  remoteRevision: unknown,
  partial?: boolean,
  alongWith?: AlongWith,
) => Promise<void>

export type MarkAccepted = () => Promise<void>

/** A finite delay brings a whole new sync call; anything else ends the connection. */
export type SyncFailed = (error: unknown, again?: number) => void

/** The connection stays, and is handed local changes as they are made. */
export interface Reacting {
  react(changes: OutgoingChange[], remoteBase: unknown, partial: boolean, markAccepted: MarkAccepted): void
  disconnect(): void | Promise<void>
}

/** `sync` is called anew after the delay; without one the connection is over. */
interface Polling {
  again?: number
}

export type Continuation = Reacting | Polling

/** How to talk to one kind of endpoint. The engine does everything else. */
export interface ISyncProtocol {
  /** So many records at most are handed over at a time. */
  partialsThreshold?: number
  sync(
    context: PersistedContext,
    url: string,
    options: SyncOptions,
    remoteBase: unknown,
    appliedRevision: unknown,
    changes: OutgoingChange[],
    partial: boolean,
    applyIncoming: ApplyIncoming,
    markAccepted: MarkAccepted,
    syncDone: (continuation: Continuation) => void,
    syncFailed: SyncFailed,
  ): void | Promise<void>
}
