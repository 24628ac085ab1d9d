import { Extension, type Editor, type Range } from '@tiptap/core'
import { sortBy } from 'lodash-es'
import { useLabelStore } from '@/store'
import type { EditorContext } from '../EditorContext'
import { suggestAfterSign } from '../suggestions/suggestAfterSign'
import { SuggestionPopup } from '../suggestions/SuggestionPopup'

/**
 * Suggests the labels of the vault after "#". While the list is open, it gets Enter and Tab before lists and tasks do.
 */
export function createLabelSuggestions({ services: { dropdown, utils } }: EditorContext) {
  const most = utils.isMobile ? 3 : 10
  /** The same label in other letters comes first: Enter behind "#plan" must not write "#planning" where "#Plan" exists. */
  function labelsFor(query: string): string[] {
    const typed = `#${query.toLowerCase()}`
    const labels = useLabelStore().list.filter(label => label !== `#${query}` && label.toLowerCase().startsWith(typed))
    return sortBy(labels, label => label.toLowerCase() !== typed).slice(0, most)
  }

  return Extension.create({
    name: 'label',
    priority: 1200,
    addProseMirrorPlugins() {
      return [
        suggestAfterSign({
          name: 'label',
          sign: '#',
          popup: new SuggestionPopup(dropdown, { label: 'Labels', positionOptions: { placement: 'bottom-end' } }),
          items: word => labelsFor(word.query).map(label => ({ label, choose: () => write(this.editor, word, label) })),
          isWhole: ({ query }) => useLabelStore().exists(`#${query}`),
          choosingKeys: ['Enter', 'Tab'],
          followsCaret: true,
          returnsAfterEscape: true,
        }),
      ]
    },
  })
}

/** Writes the label with one blank behind it. A blank that is already there is replaced. */
function write({ state, view }: Editor, { from, to }: Range, label: string): void {
  const hasBlank = state.doc.resolve(to).nodeAfter?.text?.startsWith(' ')
  view.dispatch(state.tr.insertText(`${label} `, from, hasBlank ? to + 1 : to))
}
