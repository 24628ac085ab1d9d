import { nextTick, onBeforeUnmount, onMounted, shallowRef, useTemplateRef } from 'vue'
import { useServices } from '@/services'
import { placeOf } from '@/ui/layers/layerStack'
import type { Listeners, ShownContent } from '@/ui/shownComponent'

interface Submenu {
  component: ShownContent['component']
  bind: Record<string, unknown>
  on: Listeners
  /** Along the row, in pixels. */
  shift?: number
}

/** A list beside a row of a menu. It opens when the row is entered or pressed, and closes when another row is. */
export function useSubmenu(name: string, describe: () => Submenu) {
  const { dropdown, events } = useServices()
  const row = useTemplateRef<{ $el: HTMLElement }>('row')
  const active = shallowRef(false)
  const hide = () => dropdown.hide(name)

  async function show(): Promise<void> {
    await nextTick()
    if (active.value || !row.value) return
    // With the keys one comes here without leaving the row of another list.
    events.emit('dropdown-button-hover', row.value.$el)
    const { component, bind, on, shift = 0 } = describe()
    active.value = true
    dropdown.show({
      name,
      parent: row.value.$el,
      component,
      bind,
      on,
      animate: false,
      backdrop: false,
      retainFocus: true,
      positionOptions: {
        placement: 'right-start',
        modifiers: [
          { name: 'offset', options: { offset: [shift, 7] } },
          { name: 'preventOverflow', options: { mainAxis: false } },
        ],
      },
      onClose: () => (active.value = false),
    })
  }

  /** The list may have rows of its own. */
  function hideForOtherRow(entered: unknown): void {
    const isInList = entered instanceof Element && placeOf(entered) > placeOf(row.value?.$el ?? null)
    if (!isInList) hide()
  }

  let stopListening = () => {}
  onMounted(() => (stopListening = events.on('dropdown-button-hover', hideForOtherRow)))
  onBeforeUnmount(() => {
    stopListening()
    hide()
  })

  return { active, show, hide }
}
