import { computed, inject } from 'vue'
import { useServices } from '@/services'
import { PageListInjectionKeys, TabInjectionKeys } from '@/shell/tabs/injectionKeys'

/** Whose list it is: everything inside the tab of a view or folder can ask. */
export function usePageListContext() {
  const { tracking, utils } = useServices()
  const listType = inject(PageListInjectionKeys.TYPE)!
  const listId = inject(TabInjectionKeys.ENTITY_ID)!
  const tabId = inject(TabInjectionKeys.TAB_ID)!
  const options = computed(() => utils.pageList.getPageListViewOptions(listType, listId ?? ''))
  const source = tracking.resolveSourceFromTab(tabId)

  return { listType, listId: listId ?? '', tabId, options, source }
}
