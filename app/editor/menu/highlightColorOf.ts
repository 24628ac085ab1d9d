import type { Editor } from '@tiptap/core'
import { shallowRef, type ShallowRef } from 'vue'
import { ColorId } from '@/shared/constants'

const colors = new WeakMap<Editor, ShallowRef<ColorId>>()

/**
 * The highlight colour that was chosen last. It is kept with the editor, since the menu is created anew for each
 * selection.
 */
export function highlightColorOf(editor: Editor): ShallowRef<ColorId> {
  const color = colors.get(editor) ?? shallowRef<ColorId>(ColorId.TURQUOISE)
  colors.set(editor, color)
  return color
}
