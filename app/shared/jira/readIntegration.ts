import type { ChosenJiraProject, JiraCredentials, JiraIntegrationRecord } from './records'
import type { JiraSite } from './remote'

type Read = JiraIntegrationRecord | null | undefined

export function getCredentials(integration: Read): JiraCredentials | undefined {
  const stored = integration?.data?.credentials
  const accessToken = stored?.accessToken ?? stored?.access_token
  if (!stored || !accessToken) return undefined
  return {
    accessToken,
    refreshToken: stored.refreshToken ?? stored.refresh_token ?? '',
    expiryDate: stored.expiryDate ?? stored.expiry_date ?? 0,
  }
}

export function siteOf(integration: Read): JiraSite | undefined {
  return integration?.data?.clouds?.[0]
}

export function enabledProjects(integration: Read): ChosenJiraProject[] {
  return integration?.data?.projects?.filter(({ syncEnabled }) => syncEnabled) ?? []
}
