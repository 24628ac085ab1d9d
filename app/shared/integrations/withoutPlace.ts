/**
 * The id of an issue without its team or project, and that of a Google event without the integration through which it
 * came. Those may change. Any other id stays as it is.
 */
export function withoutPlace(recordId: string): string {
  return recordId
    .replace(/^((?:linear|jira)_BIssue\/[^/]+)\/[^/]+(?=\/[^/]+$)/, '$1')
    .replace(/^google_calendar\/[^/]+(?=\/[^/]+\/[^/]+$)/, 'google_calendar')
}
