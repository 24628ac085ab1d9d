import type { Editor } from '@tiptap/core'
import { shallowRef, type ShallowRef } from 'vue'
import { ColorId } from '@/shared/constants'

const colors = new WeakMap<Editor, ShallowRef<ColorId>>()

/** The colour that was chosen last stays with the editor; its menu comes and goes with each selection. */
export function highlightColorOf(editor: Editor): ShallowRef<ColorId> {
  const color = colors.get(editor) ?? shallowRef<ColorId>(ColorId.TURQUOISE)
  colors.set(editor, color)
  return color
}
