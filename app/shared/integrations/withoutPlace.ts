/** The id of an issue without its team or project, which may change; any other id as it is. */
export function withoutPlace(recordId: string): string {
  return recordId.replace(/^((?:linear|jira)_BIssue\/[^/]+)\/[^/]+(?=\/[^/]+$)/, '$1')
}
