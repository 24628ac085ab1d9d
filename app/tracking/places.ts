import { TabType, ViewType } from '@/shared/constants'
import { isProjectRecord } from '@/shared/recordKinds'
import type { Folder, UnplacedTab, View } from '@/shared/records'
import { TrackingActionSource, TrackingType } from './vocabulary'

/** What usage events call the tabs, views and folders in which something happened. */

const typesOfTabs: Partial<Record<TabType, TrackingType>> = {
  [TabType.DOCUMENT]: TrackingType.PAGE,
  [TabType.MY_DAY]: TrackingType.MY_DAY,
  [TabType.NEW]: TrackingType.NEW_TAB,
  [TabType.JIRA_APP]: TrackingType.JIRA,
  [TabType.GITHUB_APP]: TrackingType.GITHUB,
  [TabType.LINEAR_APP]: TrackingType.LINEAR,
  [TabType.ARCHIVE]: TrackingType.ARCHIVE,
  [TabType.ASSISTANT]: TrackingType.ASSISTANT,
  [TabType.PROJECT]: TrackingType.PROJECT,
}

const sourcesOfTabs: Partial<Record<TabType, TrackingActionSource>> = {
  [TabType.DOCUMENT]: TrackingActionSource.PAGE,
  [TabType.MY_DAY]: TrackingActionSource.MY_DAY,
  [TabType.NEW]: TrackingActionSource.NEW_TAB,
  [TabType.JIRA_APP]: TrackingActionSource.JIRA_TAB,
  [TabType.GITHUB_APP]: TrackingActionSource.GITHUB_TAB,
}

const typesOfViews: Record<ViewType, TrackingType> = {
  [ViewType.ACTIVE]: TrackingType.ACTIVE,
  [ViewType.ALL_PAGES]: TrackingType.ALL_PAGES,
  [ViewType.ARCHIVE]: TrackingType.ARCHIVE,
  [ViewType.CUSTOM]: TrackingType.CUSTOM_VIEW,
  [ViewType.TEMPLATES]: TrackingType.TEMPLATE,
}

const sourcesOfViews: Record<ViewType, TrackingActionSource> = {
  [ViewType.ACTIVE]: TrackingActionSource.ACTIVE,
  [ViewType.ALL_PAGES]: TrackingActionSource.ALL_PAGES,
  [ViewType.ARCHIVE]: TrackingActionSource.ARCHIVE,
  [ViewType.CUSTOM]: TrackingActionSource.CUSTOM_VIEW,
  [ViewType.TEMPLATES]: TrackingActionSource.TEMPLATES_TAB,
}

export function typeOfTab(tab: UnplacedTab): TrackingType | null {
  return typesOfTabs[tab.type] ?? null
}

export function sourceOfTab(tab: UnplacedTab): TrackingActionSource | null {
  return sourcesOfTabs[tab.type] ?? null
}

export function typeOfView(view: View | null): TrackingType | null {
  return view && typesOfViews[view.type]
}

export function sourceOfView(view: View | null): TrackingActionSource | null {
  return view && sourcesOfViews[view.type]
}

export function sourceOfFolder(folder: Folder | null): TrackingActionSource | null {
  return isProjectRecord(folder) ? TrackingActionSource.PROJECT : null
}
