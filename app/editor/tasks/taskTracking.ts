import { TabType } from '@/shared/constants'
import type { EditorContext } from '../EditorContext'

/** Reports how tasks are used. */
export function createTaskTracking({ services: { tabs, tracking } }: EditorContext) {
  return {
    created: () => tracking.trackEvent('task', { action: 'create' }),
    deleted: () => tracking.trackEvent('task', { action: 'delete' }),

    inserted(): void {
      tracking.trackEvent('task', { action: 'create' })
      const tab = tabs.activeTab()
      if (!tab) return
      const place = { source: 'Markdown', sourceMeta: tab.type === TabType.MY_DAY ? 'My Day' : 'Page' }
      tracking.trackEventV2('Editor', { action: 'Insert Task', ...place })
      tracking.trackEventV2('Task', { action: 'Create', ...place })
    },
  }
}

export type TaskTracking = ReturnType<typeof createTaskTracking>
