export const MigrationState = { PENDING: 'pending', DONE: 'done', FAILED: 'failed' } as const
export type MigrationState = (typeof MigrationState)[keyof typeof MigrationState]

/** A migration that a vault has to undergo, or has undergone. */
export interface MigrationRecord {
  id: string
  version: number
  type: 'local' | 'remote'
  state: MigrationState
  errorMessage?: string
}
