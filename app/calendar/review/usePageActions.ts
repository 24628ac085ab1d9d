import { addDays, nextMonday } from 'date-fns'
import { useServices } from '@/services'
import { TabType } from '@/shared/constants'
import type { Document } from '@/shared/records'
import { reviewSources, type ReviewType } from './reviewEntries'

/** What can be done with a page in the lists of a day. */
export function usePageActions(type: ReviewType) {
  const { dropdown, tabs, tracking, utils } = useServices()
  const source = reviewSources[type]
  const schedule = (page: Document, day: Date) => void utils.page.schedulePage(page, day)

  function show(page: Document): void {
    tracking.trackEventV2('Page', { action: 'Open', source })
    dropdown.hideAll()
    void tabs.openTab(tabs.createNewTabObject(page.id, TabType.DOCUMENT))
  }

  return {
    setToday: (page: Document) => schedule(page, new Date()),
    setTomorrow: (page: Document) => schedule(page, addDays(new Date(), 1)),
    setNextWeek: (page: Document) => schedule(page, nextMonday(new Date())),
    clearDate: (page: Document) => void utils.page.clearDate(page),
    show,
  }
}
