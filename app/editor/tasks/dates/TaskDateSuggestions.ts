import { Extension, type Editor } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { h } from 'vue'
import { formatDateLabel } from '@/shared/dates'
import { useAppSettingsStore } from '@/store'
import { InterfaceCalendar } from '@/ui/icons'
import type { EditorContext } from '../../EditorContext'
import { anchorAt } from '../../suggestions/anchorAt'
import { SuggestionPopup } from '../../suggestions/SuggestionPopup'
import { trackInPage } from '../../trackInPage'
import { createDateAsker, type DateParser } from './createDateAsker'
import { createNlpService } from './createNlpService'
import { dateCommands } from './dateCommands'
import { dateMarksKey, drawOffer, followDateMarks, offerOf, type DateSuggestion } from './dateMarks'

/** A date that is typed in a task is offered: Enter or a click takes it, Escape leaves the words as they are. */
export function createTaskDateSuggestions(context: EditorContext) {
  const { dropdown, tracking } = context.services
  const popup = new SuggestionPopup(dropdown, {
    label: 'Suggested time',
    caption: 'SUGGESTED TIME',
    // A list of labels begins where this one ends.
    positionOptions: { placement: 'bottom-end' },
  })

  const nlp = createNlpService(context)
  const parse: DateParser = text => nlp.quickAdd(text).catch(() => null)

  function accept(editor: Editor): boolean {
    const suggestion = offerOf(editor.state)?.suggestion
    if (!suggestion) return false
    const source = 'Quickadd'
    trackInPage(context, 'Task', { action: suggestion.start?.dateTime ? 'Set Time' : 'Set Date', source })
    if (suggestion.rrule) trackInPage(context, 'Task', { action: 'Set Recurrence', source })
    const isAccepted = editor.commands.acceptSuggestion(suggestion.id)
    // What is typed next is undone before the date is.
    editor.view.dispatch(closeHistory(editor.state.tr))
    return isAccepted
  }

  function reject(editor: Editor): boolean {
    const suggestion = offerOf(editor.state)?.suggestion
    return suggestion !== undefined && editor.commands.replaceDecoration(suggestion.id, 'nonsuggestion')
  }

  function createPopupView(editor: Editor) {
    let shown: DateSuggestion | undefined

    function choose(): void {
      tracking.trackEvent('task', { action: 'accept-suggestion' })
      accept(editor)
    }

    function update(view: EditorView): void {
      const offer = offerOf(view.state)
      if (offer?.suggestion === shown) return
      shown = offer?.suggestion
      if (!offer) return popup.hide()
      const label = formatDateLabel(offer.suggestion, new Date(), useAppSettingsStore().dateTimeOptions)
      popup.show(anchorAt(view, view.state.selection.from), [{ label, icon: () => h(InterfaceCalendar), choose }])
    }
    return { update, destroy: () => popup.hide() }
  }

  return Extension.create({
    name: 'dateDecoration',
    // Before the task's own Enter, and after a list of labels that is open as well.
    priority: 1050,

    addCommands: () => dateCommands,

    addKeyboardShortcuts() {
      return { Enter: () => accept(this.editor), Escape: () => reject(this.editor) }
    },

    onBlur() {
      const offer = offerOf(this.editor.state)
      if (offer) this.editor.commands.removeDecoration(offer.suggestion.id)
    },

    addProseMirrorPlugins() {
      const ask = createDateAsker(this.editor, parse)
      return [
        new Plugin({
          key: dateMarksKey,
          state: { init: () => [], apply: followDateMarks },
          view: () => createPopupView(this.editor),
          props: {
            decorations: drawOffer,
            // The letter is in the page by then.
            handleTextInput: () => queueMicrotask(() => void ask()),
          },
        }),
      ]
    },
  })
}
