import type { Editor } from '@tiptap/core'
import { onBeforeUnmount, shallowRef } from 'vue'
import { useServices } from '@/services'
import type { ShownContent } from '@/ui/shownComponent'

export const SUBMENU = 'selection-submenu'
const BELOW = 8

type Submenu = 'convert' | 'highlightColor' | 'misc'

/** The lists behind the buttons of the formatting menu; one of them is open at a time. */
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
      // Opened with the pointer, it leaves the focus in the page; opened with a key, it takes the keys.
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
