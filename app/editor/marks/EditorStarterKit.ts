import type { InputRule, Mark, PasteRule } from '@tiptap/core'
import { StarterKit } from '@tiptap/starter-kit'

const emphasis = ['bold', 'italic', 'strike']

/**
 * The basic nodes and marks of the engine, with one correction: from "2 * 3 * 4" it would make "2 3 4" with an italic
 * "3".
 */
export const EditorStarterKit = StarterKit.extend({
  addExtensions() {
    return this.parent!().map(extension => {
      if (extension.name === 'underline') return withoutShiftedKey(extension as Mark)
      if (!emphasis.includes(extension.name)) return extension
      return (extension as Mark).extend({
        addInputRules() {
          return (this.parent?.() ?? []).map(aroundWords)
        },
        addPasteRules() {
          return (this.parent?.() ?? []).map(aroundWords)
        },
      })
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

/** Only accepts signs that touch the text between them, as markdown does: "*now*", but not "* now *". */
function aroundWords<Rule extends InputRule | PasteRule>(rule: Rule): Rule {
  const handler = rule.handler as (props: { match: RegExpMatchArray }) => void | null
  rule.handler = (props: { match: RegExpMatchArray }) => {
    if (!/^\s|\s$/.test(props.match.at(-1) ?? '')) return handler(props)
  }
  return rule
}
