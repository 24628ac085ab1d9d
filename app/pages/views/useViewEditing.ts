import { isEqual } from 'lodash-es'
import { computed, inject, onBeforeUnmount, ref } from 'vue'
import { useServices } from '@/services'
import { allOf, isOrdinary, rulesOf } from '@/shared/builtInViews'
import type { View, ViewRule } from '@/shared/records'
import { TabInjectionKeys } from '@/shell/tabs/injectionKeys'

interface ViewChanges {
  name: string
  look: { icon: string; color: string }
  rules?: ViewRule[] | null
}

/** Changes that were not finished, by view. Whoever opens something else meanwhile goes on later where they were. */
const unfinished = new Map<string, ViewChanges>()

/** The name, the sign and the rules of a view while they are changed. Nothing of it is stored before it is saved. */
export function useViewEditing() {
  const { entities } = useServices()
  const viewId = inject(TabInjectionKeys.ENTITY_ID) ?? ''
  const tabData = inject(TabInjectionKeys.TAB_DATA)!
  const updateTabData = inject(TabInjectionKeys.UPDATE_TAB_DATA)!

  const stored = (): View | null => entities.view.getViewById(viewId)
  const left = unfinished.get(viewId)
  const name = ref(left?.name ?? stored()?.name ?? '')
  const look = ref(left?.look ?? { icon: entities.view.getViewIcon(viewId), color: entities.view.getViewColor(viewId) })
  let changedRules = left?.rules ?? (tabData.value.temporaryViewDefinition as ViewRule[] | null)
  if (changedRules) updateRules(changedRules)

  const storedRules = computed(() => rulesOf(stored()))
  const rules = computed(() => (tabData.value.temporaryViewDefinition ?? storedRules.value) as ViewRule[])
  /** The rules that the person has chosen. Every view begins with some others. */
  const ownRules = computed(() => rules.value.filter(rule => !isOrdinary(rule)))

  const isChanged = computed(() => {
    const view = stored()
    const shown = { icon: entities.view.getViewIcon(viewId), color: entities.view.getViewColor(viewId) }
    return name.value.trim() !== view?.name || !isEqual(look.value, shown) || !isEqual(rules.value, storedRules.value)
  })

  function updateRules(changed: readonly ViewRule[]): void {
    changedRules = [...changed]
    updateTabData({ temporaryViewDefinition: changedRules })
  }

  /** Rules that were not touched are not written: those of other versions can be more than one list. */
  async function save(): Promise<void> {
    const isRuled = !isEqual(rules.value, storedRules.value)
    const definition = isRuled && { definition: allOf(...rules.value) }
    await entities.view.endEditing(viewId, { ...look.value, name: name.value.trim(), ...definition })
    updateTabData({ temporaryViewDefinition: null })
  }

  async function cancel(): Promise<void> {
    updateTabData({ temporaryViewDefinition: null })
    await entities.view.endEditing(viewId)
  }

  onBeforeUnmount(() => {
    if (stored()?.editing) unfinished.set(viewId, { name: name.value, look: look.value, rules: changedRules })
    else unfinished.delete(viewId)
  })

  return { name, look, rules, ownRules, isChanged, updateRules, save, cancel }
}
