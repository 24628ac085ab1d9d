import { TabType } from '@/shared/constants'
import type { TrackingProperties, TrackingType } from '@/tracking'
import type { EditorContext } from './EditorContext'

/** Reports the use of a feature in a page or in My Day. In an editor outside of tabs nothing is reported. */
export function trackInPage(
  { services, tabId }: EditorContext,
  type: TrackingType,
  properties: TrackingProperties,
): void {
  const tab = tabId ? services.entities.tab.byId(tabId) : null
  if (!tab) return
  services.tracking.trackEventV2(type, { ...properties, sourceMeta: tab.type === TabType.MY_DAY ? 'My Day' : 'Page' })
}
