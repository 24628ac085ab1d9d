import { Extension, type Editor, type Range } from '@tiptap/core'
import { useLabelStore } from '@/store'
import type { EditorContext } from '../EditorContext'
import { suggestAfterSign } from '../suggestions/suggestAfterSign'
import { SuggestionPopup } from '../suggestions/SuggestionPopup'

/** "#" offers the labels of the vault. It has the keys before lists and tasks do. */
export function createLabelSuggestions({ services: { dropdown, utils } }: EditorContext) {
  const most = utils.isMobile ? 3 : 10
  const labelsFor = (query: string) =>
    useLabelStore()
      .list.filter(label => label.toLowerCase().startsWith(`#${query.toLowerCase()}`))
      .slice(0, most)

  return Extension.create({
    name: 'label',
    priority: 1200,
    addProseMirrorPlugins() {
      return [
        suggestAfterSign({
          name: 'label',
          sign: '#',
          popup: new SuggestionPopup(dropdown, { label: 'Labels' }),
          items: word => labelsFor(word.query).map(label => ({ label, choose: () => write(this.editor, word, label) })),
          choosingKeys: ['Enter', 'Tab'],
          followsCaret: true,
          returnsAfterEscape: true,
        }),
      ]
    },
  })
}

/** One blank follows it, also where there was one. */
function write({ state, view }: Editor, { from, to }: Range, label: string): void {
  const hasBlank = state.doc.resolve(to).nodeAfter?.text?.startsWith(' ')
  view.dispatch(state.tr.insertText(`${label} `, from, hasBlank ? to + 1 : to))
}
