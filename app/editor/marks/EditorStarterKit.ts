import type { InputRule, Mark, PasteRule } from '@tiptap/core'
import { StarterKit } from '@tiptap/starter-kit'

const emphasis = ['bold', 'italic', 'strike']

/** The engine's basic set. In "2 * 3 * 4" it would see emphasis, and take the signs away. */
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

/** The engine underlines at Ctrl-Shift-U too, which is there to publish the page. */
function withoutShiftedKey(underline: Mark): Mark {
  return underline.extend({
    addKeyboardShortcuts() {
      const { 'Mod-U': _, ...shortcuts } = this.parent?.() ?? {}
      return shortcuts
    },
  })
}

/** As in markdown, the signs of emphasis touch the words between them. */
function aroundWords<Rule extends InputRule | PasteRule>(rule: Rule): Rule {
  const handler = rule.handler as (props: { match: RegExpMatchArray }) => void | null
  rule.handler = (props: { match: RegExpMatchArray }) => {
    if (!/^\s|\s$/.test(props.match.at(-1) ?? '')) return handler(props)
  }
  return rule
}
