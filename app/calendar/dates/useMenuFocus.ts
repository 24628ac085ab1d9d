import { onMounted, useTemplateRef, type ComponentPublicInstance } from 'vue'

/** Gives the focus to the `MenuPanel` with the ref "menu", also when the menu was opened out of a text. */
export function useMenuFocus(): void {
  const menu = useTemplateRef<ComponentPublicInstance>('menu')
  onMounted(() => (menu.value?.$el as HTMLElement | undefined)?.focus({ preventScroll: true }))
}
