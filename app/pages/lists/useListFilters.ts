import { computed, inject } from 'vue'
import type { ViewRule } from '@/shared/records'
import { TabInjectionKeys } from '@/shell/tabs/injectionKeys'

/** The rules by which a person narrows the list of a tab, for as long as the tab is there. */
export function useListFilters() {
  const tabData = inject(TabInjectionKeys.TAB_DATA)!
  const updateTabData = inject(TabInjectionKeys.UPDATE_TAB_DATA)!

  const rules = computed(() => (tabData.value.filterDefinition ?? []) as readonly ViewRule[])
  /** The rule for `dailyDoc` chooses between pages and days, and is no filter. */
  const interactiveFilters = computed(() => rules.value.filter(({ property }) => property !== 'dailyDoc'))
  const hasInteractiveFilters = computed(() => interactiveFilters.value.length > 0)

  function updateRules(filterDefinition: readonly ViewRule[]): void {
    updateTabData({ filterDefinition })
  }
  function clearFilters(): void {
    updateRules(rules.value.filter(({ property }) => property === 'dailyDoc'))
  }

  return { rules, interactiveFilters, hasInteractiveFilters, updateRules, clearFilters }
}
