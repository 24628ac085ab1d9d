import { computed } from 'vue'
import { usePageListContext } from '../usePageListContext'

/** Which properties of its pages a list shows. */
export function useDisplayProperties() {
  const { options } = usePageListContext()
  const selected = computed(() => new Set(options.value.selectedDisplayProperties))
  return (property: string): boolean => selected.value.has(property)
}
