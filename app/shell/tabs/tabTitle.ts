import type { AppServices } from '@/services'
import { TabType } from '@/shared/constants'
import { dailyDocTitleFromDate, toDayKey } from '@/shared/dates'
import type { Document, Tab, TabData } from '@/shared/records'
import { useDocumentStore, useIntegrationDataStore } from '@/store'

/** The page that a tab shows: by its id, or the one that clips the shown item. */
export function pageOfTab(entityId: string) {
  const documents = useDocumentStore()
  return documents.byId(entityId) ?? documents.byClip(entityId)
}

/** The page in which a person writes when they write in the tab. */
export function pageShownIn(tab: Tab): Document | null {
  if (tab.type !== TabType.MY_DAY) return pageOfTab(tab.entityId)
  return useDocumentStore().byDailyDoc(toDayKey(dayOf(tab)))
}

/** Whoever comes to such a page writes its title first. */
export function isNameless({ title, dailyDoc }: Document): boolean {
  return !title && !dailyDoc
}

/** What the header and the tab itself say. */
export function tabTitle(tab: Tab | null, entities: AppServices['entities']): string {
  switch (tab?.type) {
    case TabType.DOCUMENT:
      return pageTitle(tab.entityId)
    case TabType.MY_DAY:
      return `My Day - ${dailyDocTitleFromDate(dayOf(tab))}`
    case TabType.JIRA_APP:
      return 'Jira'
    case TabType.GITHUB_APP:
      return 'Github'
    case TabType.VIEW:
      return entities.view.getViewName(tab.entityId)
    case TabType.LINEAR_APP:
      return linearTitle(tab, entities)
    case TabType.PROJECT:
      return entities.folder.getName(tab.entityId)
    default:
      return 'New Tab'
  }
}

/** What the system shows of the window. */
export function windowTitle(tab: Tab | null, entities: AppServices['entities']): string {
  const ownTitles: Partial<Record<TabType, string>> = {
    [TabType.GITHUB_APP]: 'GitHub',
    [TabType.LINEAR_APP]: 'Linear',
    [TabType.PROJECT]: 'New Tab',
  }
  return `${(tab && ownTitles[tab.type]) ?? tabTitle(tab, entities)} | velnor`
}

function pageTitle(entityId: string): string {
  const item = useIntegrationDataStore().byId(entityId)
  const itemText = typeof item?.text === 'string' ? item.text : ''
  const page = pageOfTab(entityId)
  // The page may still be on its way.
  if (!page && !useDocumentStore().isLoaded) return itemText
  return page?.title || itemText || 'Untitled'
}

/** The day that a tab of My Day stands on. */
export function dayOf({ defaultData, data }: Tab): Date {
  return shownDay({ ...defaultData, ...data })
}

export function shownDay({ date }: TabData): Date {
  return date instanceof Date ? date : new Date()
}

function linearTitle({ data }: Tab, entities: AppServices['entities']): string {
  const name = typeof data.activeTab === 'string' ? entities.linear.getViewDefinition(data.activeTab)?.name : null
  return name ? `Linear - ${name}` : 'Linear'
}
