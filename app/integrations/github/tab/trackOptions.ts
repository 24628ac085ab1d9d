/*
 * Reports which options of the GitHub tab were changed, with one event for each kind of change.
 * `changes` holds just the new values, so an option that is absent sends nothing.
 */
import type { TrackingActionSource, TrackingService } from '@/tracking'
import type { GithubTabData } from './GithubTabData'

const listActions = { recent: 'Show Recent', issues: 'Show Issues', pulls: 'Show Pull Requests' } as const

/** Tells of a change of the tab's options. */
export function trackOptions(tracking: TrackingService, changes: Partial<GithubTabData>, before: GithubTabData): void {
  const { filterBy, activeTab } = changes
  if (filterBy) tracking.trackEventV2('Github', { action: filterBy === 'all' ? 'Show All' : 'Show Updates' })
  if (activeTab) tracking.trackEventV2('Github', { action: listActions[activeTab] })
  for (const [list, name] of [
    ['pulls', 'Pull Requests'],
    ['issues', 'Issues'],
  ] as const) {
    // A new filter for issues assigned to the account is sent as 'Issues assigned'.
    const filter = changes[list]?.filterBy
    if (filter)
      tracking.trackEventV2('Github', {
        action: 'Change Sub-Category',
        source: `${name} ${filter}` as TrackingActionSource,
      })
  }
  // New values replace the old ones, except for the selected properties, which stay as they were
  // before the change while `changes` carries the new selection.
  const current = { ...before, ...changes, selectedDisplayProperties: before.selectedDisplayProperties }
  tracking.trackDropdownEvent('Github', changes, current)
}
