import type { Mark } from '@tiptap/core'
import { StarterKit } from '@tiptap/starter-kit'
import { withTypedSigns } from './withTypedSigns'

const signs: Partial<Record<string, string[]>> = { bold: ['**', '__'], italic: ['*', '_'], strike: ['~~'] }

/** The basic nodes and marks of the engine. From "2 * 3 * 4" it alone would make "2 3 4" with an italic "3". */
export const EditorStarterKit = StarterKit.extend({
  addExtensions() {
    return this.parent!().map(extension => {
      if (extension.name === 'underline') return withoutShiftedKey(extension as Mark)
      const own = signs[extension.name]
      return own ? withTypedSigns(extension as Mark, own) : extension
    })
  },
})

/**
 * Removes Ctrl+Shift+U, which the engine uses for underlining and Linux for entering characters. Ctrl+U still
 * underlines.
 */
function withoutShiftedKey(underline: Mark): Mark {
  return underline.extend({
    addKeyboardShortcuts() {
      const { 'Mod-U': _, ...shortcuts } = this.parent?.() ?? {}
      return shortcuts
    },
  })
}
