import type { Editor } from '@tiptap/core'
import { onBeforeUnmount, shallowRef } from 'vue'
import { useServices } from '@/services'
import type { ShownContent } from '@/ui/shownComponent'

export const SUBMENU = 'selection-submenu'
const BELOW = 8

type Submenu = 'convert' | 'highlightColor' | 'misc'

/** The submenus of the formatting menu. Only one is open at a time. */
export function useSubmenus(editor: Editor) {
  const { dropdown } = useServices()
  const openSubmenu = shallowRef<Submenu | null>(null)

  function showSubmenu(
    name: Submenu,
    { currentTarget, detail }: MouseEvent,
    shift: number,
    content: ShownContent,
  ): void {
    dropdown.show({
      ...content,
      name: SUBMENU,
      parent: currentTarget as HTMLElement,
      positionOptions: { modifiers: [{ name: 'offset', options: { offset: [shift, BELOW] } }] },
      animate: true,
      preventBackdrop: true,
      // If it is opened by a click, the focus stays in the page. If it is opened by a key, the submenu takes it.
      retainFocus: detail > 0,
      onClose: () => (openSubmenu.value = null),
    })
    openSubmenu.value = name
  }

  function closeSubmenu(): void {
    if (openSubmenu.value) dropdown.hide(SUBMENU)
  }

  editor.on('selectionUpdate', closeSubmenu)
  onBeforeUnmount(() => {
    editor.off('selectionUpdate', closeSubmenu)
    closeSubmenu()
  })
  return { openSubmenu, showSubmenu }
}
