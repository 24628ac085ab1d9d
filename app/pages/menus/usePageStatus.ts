import { computed } from 'vue'
import { useServices } from '@/services'
import type { PageStatus } from '@/shared/constants'
import type { TrackingProperties } from '@/tracking'
import type { SelectValue } from '@/ui/select/selectItem'

export interface StatusOrigin {
  source?: TrackingProperties['source']
  sourceMeta?: TrackingProperties['sourceMeta']
}

/** The status of a page, and how it is changed. */
export function usePageStatus(pageId: () => string | null, origin: StatusOrigin) {
  const { entities, tracking } = useServices()
  const status = computed(() => entities.page.byId(pageId() ?? '')?.pageStatus ?? null)

  function handleStatusChange(chosen: SelectValue): void {
    const page = entities.page.byId(pageId() ?? '')
    if (!page) return
    const pageStatus = chosen as PageStatus | null
    entities.page.changeStatus(page, pageStatus)
    const { source, sourceMeta } = origin
    const action = tracking.resolveActionFromPageStatus(pageStatus)
    tracking.trackEventV2('Page', { action, source, sourceMeta, entityId: page.id })
  }

  return { status, handleStatusChange }
}
