/*
 * Opens the page of a Jira issue and returns at once, before the page is found or made.
 */
import type { AppServices } from '@/services'
import type { JiraIssueRecord } from '@/shared/jira'
import type { TrackingActionSource } from '@/tracking'
import { openIssuePage } from '../../issue/openIssuePage'

export function openJiraPage(
  services: AppServices,
  { id, key, text }: JiraIssueRecord,
  source: TrackingActionSource,
  event?: MouseEvent,
): void {
  // Without a text the title is empty, not the bare key.
  void openIssuePage(services, { issueId: id, title: text ? `${key} ${text}` : '', source, sourceMeta: 'Jira' }, event)
}
