import { computed, shallowRef } from 'vue'
import { useServices } from '@/services'
import { windowPlaces } from '@/ui/namedScreens'
import { linksOf } from '../links/linksOf'

/** The pill that tells with how many pages and issues a page is linked, and lists them at a press. */
export function usePageLinks(pageId: () => string, sourceMeta: string) {
  const { dropdown, entities } = useServices()
  const isOpen = shallowRef(false)
  const linked = computed(() => linksOf(entities, pageId()))
  const count = computed(() => Object.values(linked.value).flat().length)

  function open({ currentTarget }: MouseEvent): void {
    const component = windowPlaces.pageLinks
    isOpen.value = true
    const bind = { ...linked.value, sourceMeta }
    dropdown.show({ component, parent: currentTarget as HTMLElement, bind, onClose: () => (isOpen.value = false) })
  }

  return { count, isOpen, open }
}
