import type { AppServices } from '@/services'
import { TabType } from '@/shared/constants'
import { parseDayKey } from '@/shared/dates'
import type { Document, TabData } from '@/shared/records'
import type { OpenTabOptions } from '@/shell/tabs/TabsService'

interface Opening {
  /** Ctrl and similar keys decide whether a new tab or a split view opens. */
  event?: MouseEvent
  options?: OpenTabOptions
  data?: TabData
}

/** Opens a page in the way that fits: a daily page as My Day, on the phone as a screen. */
export async function openLinkedPage(services: AppServices, page: Document, opening: Opening = {}): Promise<void> {
  const { entities, tabs, utils } = services
  const { event, options, data } = opening
  if (utils.isMobile) {
    return utils.navigation.openPageOnMobile(page.id, typeof data?.focus === 'string' ? data.focus : undefined)
  }
  if (page.dailyDoc) {
    return entities.myDay.open({ event, data: { date: parseDayKey(page.dailyDoc), focus: data?.focus } }, options)
  }

  const tab = tabs.createNewTabObject(page.id, TabType.DOCUMENT, data)
  await (event ? tabs.openTabWithEvent(tab, event) : tabs.openTab(tab, null, options))
}
