import { computed, inject, type ComputedRef } from 'vue'
import type { Document } from '@/shared/records'
import { TabInjectionKeys } from '@/shell/tabs/injectionKeys'
import { pageOfTab } from '@/shell/tabs/tabTitle'

/** The page that the tab around the component shows; there may be none yet. */
export function usePageOfTab(): ComputedRef<Document | null> {
  const entityId = inject(TabInjectionKeys.ENTITY_ID, null)
  return computed(() => (entityId ? pageOfTab(entityId) : null))
}
