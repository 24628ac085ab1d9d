import type { RuntimeConfig } from '../config'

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
 * these places of a site name issues: elsewhere the last piece may be a title that looks like a key.
 */
export const jiraIssueUrlPattern =
  /https?:\/\/[^\s/]+\/(?:(?:browse|issues|(?:jira|projects|servicedesk)\/[^\s?#]*)\/|[^\s?]*\?\S*?\bselectedIssue=)([A-Z][A-Z\d_]*-\d+)(?![\w-])(?:[?&#][^\s)]*)?/
