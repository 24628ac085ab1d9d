import type { Mark, Node } from '@tiptap/core'
import { StarterKit } from '@tiptap/starter-kit'
import { asTextInCells } from '../blocks/asTextInCells'
import { withTextSide } from '../blocks/withTextSide'
import { insertBlocks } from '../embeds/insertBlocks'
import { isInList } from '../lists/insertBesideList'
import { nextNumber } from '../lists/listNumbers'
import { withTypedSigns } from './withTypedSigns'

const signs: Partial<Record<string, string[]>> = { bold: ['**', '__'], italic: ['*', '_'], strike: ['~~'] }

/** The basic nodes and marks of the engine. From "2 * 3 * 4" it alone would make "2 3 4" with an italic "3". */
export const EditorStarterKit = StarterKit.extend({
  addExtensions() {
    return this.parent!().map(extension => {
      if (extension.name === 'underline') return withoutShiftedKey(extension as Mark)
      if (extension.name === 'orderedList') return withTextSide(asTextInCells(withoutDates(extension as Node)))
      if (extension.name === 'bulletList' || extension.name === 'blockquote')
        return withTextSide(asTextInCells(extension as Node))
      if (extension.name === 'horizontalRule') return asTextInCells(betweenItems(extension as Node))
      const own = signs[extension.name]
      return own ? withTypedSigns(extension as Mark, own) : extension
    })
  },
})

/** "1986. " and "15. May" begin no list. Only 1 does, and what counts on from the last list above. */
function withoutDates(orderedList: Node): Node {
  return orderedList.extend({
    // The engine would paste "12. May" and "M. Weber" as lists. Ours are read with all other markdown.
    addProseMirrorPlugins: () => [],

    addInputRules() {
      const rules = this.parent?.() ?? []
      for (const rule of rules) {
        const { handler } = rule
        rule.handler = props => {
          const { state, range, match } = props
          const isCounted = [1, nextNumber(state.doc, range.from)].includes(Number(match[1]))
          return isCounted ? handler(props) : null
        }
      }
      return rules
    },
  })
}

/** "---" in a list goes between two items, as other blocks do. The engine alone leaves an empty item on each side. */
function betweenItems(horizontalRule: Node): Node {
  return horizontalRule.extend({
    addInputRules() {
      const rules = this.parent?.() ?? []
      for (const rule of rules) {
        const { handler } = rule
        rule.handler = props => {
          const { state, range } = props
          if (!isInList(state.doc.resolve(range.from))) return handler(props)
          const line = state.schema.node('paragraph')
          insertBlocks(state.tr.delete(range.from, range.to), [this.type.create(), line])
        }
      }
      return rules
    },
  })
}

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
