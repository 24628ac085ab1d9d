import { getCredentials, siteOf } from '@/shared/jira'
import type { Integration } from '@/shared/records'
import type { IntegrationContext } from '../IntegrationContext'
import type { JiraAccess } from './JiraAccess'
import { JiraController } from './JiraController'
import { StoredIntegration } from './StoredIntegration'

/** For somebody who looks on. */
const SHORT_WAIT = 5

/**
 * A vault is connected a moment after the start, and may lose its line for as long. Null if it stays offline, or the
 * integration has nothing to work with.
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
