import { addYears } from 'date-fns'
import { IntegrationType } from '@/shared/constants'
import type { MigrationStep } from './migrationRegistry'

/**
 * Dates the Jira integrations a year ahead, so that they win over whatever other devices have stored. It wins over
 * their later changes too, for a whole year: no version of the vault database asks for it by itself.
 */
export const bumpJiraIntegrationsUpdatedAt: MigrationStep = async (vaultId, { $deviceService }) => {
  const integrations = await $deviceService.Integrations.list(vaultId)
  const updatedAt = addYears(new Date(), 1).toISOString()
  for (const { id, type } of integrations) {
    if (type !== IntegrationType.JIRA) continue
    await $deviceService.Integrations.save(
      vaultId,
      { id, updatedAt },
      { clientId: crypto.randomUUID(), updatedAt: false },
    )
  }
}
