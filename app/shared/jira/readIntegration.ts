import { sortBy, union, without } from 'lodash-es'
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

/** An account can reach several sites, which Jira names in no order. The one that is connected stays the first. */
export function withSiteFirst(record: JiraIntegrationRecord, site: JiraSite | undefined): JiraIntegrationRecord {
  const clouds = sortBy(record.data?.clouds, ({ id }) => id !== site?.id)
  if (site && clouds[0]?.id === site.id) clouds[0] = { ...clouds[0], ...formerUrlsOf(site, clouds[0].url) }
  return { ...record, data: { ...record.data, clouds, cloudUrl: clouds[0]?.url } }
}

function formerUrlsOf({ formerUrls, url }: JiraSite, present: string): Pick<JiraSite, 'formerUrls'> {
  const former = without(union(formerUrls, [url]), present)
  return former.length > 0 ? { formerUrls: former } : {}
}

export function enabledProjects(integration: Read): ChosenJiraProject[] {
  return integration?.data?.projects?.filter(({ syncEnabled }) => syncEnabled) ?? []
}
