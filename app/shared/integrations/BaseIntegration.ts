import type { IntegrationType } from '../constants'
import type { Integration } from '../records'
import { IntegrationAuthStatus, IntegrationStatus } from './IntegrationStatus'

/** What the integrations worker asks of the runner of one type of integration. */
export class BaseIntegration {
  /** The `type` of its records. */
  readonly name: string = 'base_integration'
  readonly runInterval: number = 10 * 60_000

  /** A new record; nothing is saved. */
  createObject(vaultId: string): Integration {
    return createIntegrationRecord(vaultId, this.name as IntegrationType, this.runInterval)
  }

  /** A run that a person or a change of the record asked for. */
  manualExecute(_integration: Integration): Promise<void> {
    return Promise.reject(new Error('not implemented'))
  }

  /** Whether a periodic run is due. */
  shouldRun(_integration: Integration): boolean {
    return false
  }

  /** A periodic run; `initial` in the first pass after the start. */
  execute(_integration: Integration, _initial = false): Promise<void> {
    return Promise.reject(new Error('not implemented'))
  }
}

export function createIntegrationRecord(vaultId: string, type: IntegrationType, runInterval: number): Integration {
  const now = new Date()
  return {
    id: crypto.randomUUID(),
    status: IntegrationStatus.SLEEP,
    authStatus: IntegrationAuthStatus.AUTHORIZED,
    vaultId,
    type,
    lastRunTimestamp: now.getTime(),
    updateProgress: {},
    runInterval,
    createdAt: now.toISOString(),
    updatedAt: now.toISOString(),
    data: {},
  }
}
