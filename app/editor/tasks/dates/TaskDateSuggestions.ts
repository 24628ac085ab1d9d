import { Extension, type Editor } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { startOfToday } from 'date-fns'
import { h } from 'vue'
import { formatDateLabel, toDayKey } from '@/shared/dates'
import { useAppSettingsStore } from '@/store'
import { InterfaceCalendar } from '@/ui/icons'
import type { EditorContext } from '../../EditorContext'
import { anchorBehind } from '../../suggestions/anchorAt'
import { SuggestionPopup } from '../../suggestions/SuggestionPopup'
import { trackInPage } from '../../trackInPage'
import { createDateAsker, type DateParser } from './createDateAsker'
import { createNlpService } from './createNlpService'
import { createWordGap } from './createWordGap'
import { dateCommands } from './dateCommands'
import { rememberInheritedDates } from './inheritedDates'
import { dropDateOfLeftTask, dropInheritedDate, typedTask } from './dropInheritedDate'
import { dateMarksKey, drawOffer, followDateMarks, offerOf, typedDateOf, type DateSuggestion } from './dateMarks'
import { writingOf } from './writingOf'

/**
 * Offers to set a date that is typed in a task. Example: for "Call Ana tomorrow" a list with "Tomorrow" appears. Enter
 * or a click sets the date and removes the word; Escape keeps the text as it is.
 *
 * - After each change within a line (`writingOf`), `createDateAsker` has all of it parsed that was not rejected. A date that
 *   ends where somebody types comes first.
 * - A date that stood there when somebody came to the line (`foundLine`) is text, except while they write in it or right
 *   behind it.
 * - Enter takes a date at the end of its line and where it is typed (`takenAt` of `dateMarks`), and makes two lines elsewhere.
 *
 * `dateCommands` changes the task.
 */
export function createTaskDateSuggestions(context: EditorContext) {
  const { dropdown, tracking } = context.services
  const popup = new SuggestionPopup(dropdown, {
    label: 'Suggested time',
    caption: 'SUGGESTED TIME',
    // Only longer lines below are covered. The list of labels opens at the other side, so both can be seen.
    positionOptions: {
      placement: 'bottom-start',
      modifiers: [{ name: 'flip', options: { fallbackPlacements: ['top-start'] } }],
    },
  })

  const nlp = createNlpService(context)
  const parse: DateParser = (text, day = comingDay()) => nlp.quickAdd(text, now(), day).catch(() => null)
  const wordGap = createWordGap()
  const page = () => context.services.entities.page.byId(context.documentId ?? '')

  /** In a template an hour is meant on all days, so none of today is over. */
  function now(): Date {
    return page()?.template ? startOfToday() : new Date()
  }

  /** Whoever plans on the page of a day to come means an hour of that day. */
  function comingDay(): string | undefined {
    const day = page()?.dailyDoc
    return day && day > toDayKey(new Date()) ? day : undefined
  }

  function accept(editor: Editor): boolean {
    const suggestion = offerOf(editor.state)?.suggestion
    if (!suggestion) return false
    const source = 'Quickadd'
    trackInPage(context, 'Task', { action: suggestion.start?.dateTime ? 'Set Time' : 'Set Date', source })
    if (suggestion.rrule) trackInPage(context, 'Task', { action: 'Set Recurrence', source })
    const { content } = editor.state.selection.$from.parent
    const isAccepted = editor.commands.acceptSuggestion(suggestion.id)
    // So that undo first removes what is typed next, and only then the date.
    editor.view.dispatch(closeHistory(editor.state.tr))
    wordGap.open(editor.state, isAccepted && content.eq(editor.state.selection.$from.parent.content))
    return isAccepted
  }

  function reject(editor: Editor): boolean {
    const suggestion = offerOf(editor.state)?.suggestion
    return suggestion !== undefined && editor.commands.replaceDecoration(suggestion.id, 'nonsuggestion')
  }

  /** The line that Enter makes gets the day of this one, but no hour that is not told here. */
  function dropHour({ state, view }: Editor): false {
    const { keepsDay } = typedDateOf(state)?.suggestion ?? {}
    const change = keepsDay && dropInheritedDate(state, typedTask(state)!, keepsDay)
    if (change) view.dispatch(change)
    return false
  }

  function createPopupView(editor: Editor) {
    let shown: DateSuggestion | undefined

    function choose(): void {
      tracking.trackEvent('task', { action: 'accept-suggestion' })
      accept(editor)
    }

    function update(view: EditorView): void {
      wordGap.follow(view.state)
      const offer = offerOf(view.state)
      if (offer?.suggestion === shown) return
      shown = offer?.suggestion
      if (!offer) return popup.hide()
      const label = formatDateLabel(offer.suggestion, new Date(), useAppSettingsStore().dateTimeOptions)
      popup.show(anchorBehind(view, view.state.selection.from), [{ label, icon: () => h(InterfaceCalendar), choose }])
    }
    return { update, destroy: () => popup.hide() }
  }

  return Extension.create({
    name: 'dateDecoration',
    // Gets Enter before the task does, but after an open list of labels.
    priority: 1050,

    addCommands: () => dateCommands,

    addKeyboardShortcuts() {
      return { Enter: () => accept(this.editor) || dropHour(this.editor), Escape: () => reject(this.editor) }
    },

    onBlur() {
      const { state, view } = this.editor
      const [date, task] = [typedDateOf(state), typedTask(state)]
      if (!date || task === null) return
      const change = dropInheritedDate(state, task, date.suggestion.keepsDay)
      if (change) view.dispatch(change)
      this.editor.commands.removeDecoration(date.suggestion.id)
    },

    addProseMirrorPlugins() {
      const ask = createDateAsker(this.editor, parse)
      return [
        rememberInheritedDates(),
        new Plugin({
          key: dateMarksKey,
          state: { init: () => [], apply: followDateMarks },
          appendTransaction(transactions, before, after) {
            const [writing] = transactions.flatMap(transaction => writingOf(transaction) ?? [])
            // By then the letter is in the page.
            if (writing) queueMicrotask(() => void ask(writing))
            return dropDateOfLeftTask(transactions, before, after)
          },
          view: () => createPopupView(this.editor),
          props: {
            decorations: drawOffer,
            handleTextInput(view, _from, _to, text) {
              const apart = wordGap.write(view.state, text)
              if (apart) view.dispatch(apart.scrollIntoView())
              return apart !== null
            },
            handleDOMEvents: {
              compositionstart(view) {
                const gap = wordGap.writeGap(view.state)
                if (gap) view.dispatch(gap)
              },
            },
          },
        }),
      ]
    },
  })
}
