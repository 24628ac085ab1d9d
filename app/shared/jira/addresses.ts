import type { RuntimeConfig } from '../config'
import type { JiraSite } from './remote'

export const JIRA_API_URL = 'https://api.atlassian.com'
export const JIRA_PROXY_PATH = '/proxy/jira'

type Config = Pick<RuntimeConfig, 'platform' | 'baseUrl' | 'jiraApiUrl'>

/** Jira allows no browser to ask it: where there is no host to do that, the backend does. */
export function usesJiraProxy({ platform }: Config): boolean {
  return platform !== 'desktop'
}

export function jiraApiOf(config: Config): string {
  return usesJiraProxy(config) ? config.baseUrl + JIRA_PROXY_PATH : config.jiraApiUrl || JIRA_API_URL
}

/**
 * The address of an issue, whose key is group 1: by itself, in a list or a queue, or beside a board. Any host fits. Only
 * these places of a site name issues: elsewhere the last piece may be a title that looks like a key. A bracket around the
 * address is none of it, but a query such as `assignee=currentUser()` has its own.
 */
export const jiraIssueUrlPattern =
  /https?:\/\/[^\s/]+\/(?:(?:browse|issues|(?:jira|projects|servicedesk)\/[^\s?#]*)\/|[^\s?]*\?\S*?\bselectedIssue=)([A-Z][A-Z\d_]*-\d+)(?![\w-])(?:[?&#](?:[^\s()]|\((?:[^\s()]|\([^\s()]*\))*\))*)?/

/** Also by an address that the site had before it was renamed. */
export function isOfSite(address: string, { url, formerUrls = [] }: Omit<JiraSite, 'id'>): boolean {
  return [url, ...formerUrls].some(known => address.startsWith(`${known}/`))
}

const attachmentPath = /\/(?:attachment\/(?:content|thumbnail)|secure\/(?:attachment|thumbnail))\/(\d+)(?![^/?#])/

/** The id of the attachment of the site to which an address leads, in any of the forms that Jira or we have written. */
export function attachmentIdOf(address: string, site: JiraSite | undefined): string | undefined {
  if (!site) return undefined
  const isThere = isOfSite(address, site) || address.includes(`/ex/jira/${site.id}/rest/api/`)
  return isThere ? attachmentPath.exec(address)?.[1] : undefined
}
