import { getCredentials, siteOf } from '@/shared/jira'
import type { Integration } from '@/shared/records'
import type { IntegrationContext } from '../IntegrationContext'
import type { JiraAccess } from './JiraAccess'
import { JiraController } from './JiraController'
import { StoredIntegration } from './StoredIntegration'

/** Seconds, for when somebody is waiting. */
const SHORT_WAIT = 5

/**
 * Waits until the vault is connected. That comes a moment after the start, and as long after a line has broken. Null
 * when it takes longer, or when the integration lacks what it needs.
 */
export async function connectJira(
  context: IntegrationContext,
  access: JiraAccess,
  config: Pick<Integration, 'id' | 'vaultId'>,
  secondsToWait = SHORT_WAIT,
): Promise<JiraController | null> {
  const { vaultId } = config
  while (!(await context.invoke('database', 'database is vault connected', { vaultId }))) {
    if (secondsToWait-- === 0) return null
    await new Promise(resolve => setTimeout(resolve, 1000))
  }
  const stored = new StoredIntegration(context, config)
  const integration = await stored.read()
  const site = siteOf(integration)
  return site && getCredentials(integration) ? new JiraController(context, access, stored, site) : null
}
