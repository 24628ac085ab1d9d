import { Extension } from '@tiptap/core'
import { h } from 'vue'
import { TASK_NODE } from '@/shared/pageHtml'
import type { EditorContext } from '../EditorContext'
import { suggestAfterSign } from '../suggestions/suggestAfterSign'
import type { Suggestion } from '../suggestions/Suggestion'
import { SuggestionPopup } from '../suggestions/SuggestionPopup'
import { slashCommands, type TypedCommand } from './slashCommands'

/**
 * The menu that opens at "/". While it is open, Enter and Escape go to the menu before lists or the page handle them.
 */
export function createSlashMenu(context: EditorContext) {
  const popup = new SuggestionPopup(context.services.dropdown, { label: 'Commands' })

  function commandsFor(query: string, typed: TypedCommand): Suggestion[] {
    return slashCommands
      .filter(command => command.node in typed.editor.schema.nodes && command.isOffered?.(context) !== false)
      .filter(({ name }) => name.toLowerCase().startsWith(query.toLowerCase()))
      .map(command => ({
        label: command.name,
        icon: () => h(command.icon, { size: 14 }),
        choose() {
          popup.hide()
          command.handler(typed)
          const action = `insert-${command.name.toLowerCase().replace(' ', '-')}`
          context.services.tracking.trackEvent('editor', { action })
        },
      }))
  }

  return Extension.create({
    name: 'slashMenu',
    priority: 1100,
    addProseMirrorPlugins() {
      const { editor } = this
      return [
        suggestAfterSign({
          name: 'autocomplete',
          sign: '/',
          popup,
          items: ({ query, ...range }) => commandsFor(query, { editor, range, context }),
          isAllowed: ({ selection }) => selection.$from.parent.type.name !== TASK_NODE,
          choosingKeys: ['Enter'],
        }),
      ]
    },
  })
}
