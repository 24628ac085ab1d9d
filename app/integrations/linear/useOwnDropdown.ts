/*
 * Shows dropdowns through the shared service and keeps the name of the one this component has
 * open, until it closes or the component is unmounted.
 */
import { onBeforeUnmount, shallowRef } from 'vue'
import type { Placement } from '@floating-ui/vue'
import { useServices } from '@/services'
import type { DropdownOptions } from '@/ui/dropdown/DropdownService'

type Options = Omit<DropdownOptions, 'parent' | 'name'> & { placement?: Placement }

/** The dropdowns of a component, of which one is open at a time. `open` holds its name. */
export function useOwnDropdown() {
  const { dropdown } = useServices()
  const open = shallowRef('')

  function show(
    name: string,
    parent: EventTarget | null | undefined,
    { placement = 'bottom-start', ...options }: Options,
  ): void {
    // Without an element to stand at, nothing is shown and `open` stays as it was.
    if (!(parent instanceof Element)) return
    dropdown.show({
      ...options,
      name,
      parent,
      positionOptions: { placement, strategy: 'fixed' },
      on: { ...options.on, close: () => dropdown.hide(name) },
      onClose() {
        // A dropdown that closes after another was shown must not wipe the name of the newer one.
        if (open.value === name) open.value = ''
        options.onClose?.()
      },
    })
    open.value = name
  }

  function hide(): void {
    if (open.value) dropdown.hide(open.value)
  }

  onBeforeUnmount(hide)
  return { open, show, hide }
}
