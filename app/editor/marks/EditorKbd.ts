import { markInputRule, markPasteRule } from '@tiptap/core'
import { Kbd } from '@/shared/pageHtml'
import { readInMarkdown } from '../paste/markdown/readInMarkdown'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    kbd: {
      setKbd: () => ReturnType
      toggleKbd: () => ReturnType
      unsetKbd: () => ReturnType
    }
  }
}

/** Text shown as a key of the keyboard. It can be typed as "<kbd>Ctrl</kbd>". */
export const EditorKbd = Kbd.extend({
  addCommands() {
    return {
      setKbd:
        () =>
        ({ commands }) =>
          commands.setMark(this.name),
      toggleKbd:
        () =>
        ({ commands }) =>
          commands.toggleMark(this.name),
      unsetKbd:
        () =>
        ({ commands }) =>
          commands.unsetMark(this.name),
    }
  },

  addKeyboardShortcuts() {
    return { 'Mod-^': () => this.editor.commands.toggleKbd() }
  },

  addInputRules() {
    return [markInputRule({ find: /(?:^|\s)(<kbd>(.+?)<\/kbd>)$/, type: this.type })]
  },

  addPasteRules() {
    return [readInMarkdown(markPasteRule({ find: /(?:^|\s?)(<kbd>(.+?)<\/kbd>)/g, type: this.type }))]
  },
})
