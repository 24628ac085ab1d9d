import type { NodeViewRenderer } from '@tiptap/core'
import { watch } from 'vue'
import { useAppSettingsStore } from '@/store'
import type { EditorContext } from '../EditorContext'
import { createTaskActions } from './createTaskActions'
import { TaskItemComponent } from './TaskItemComponent'

/** Draws the tasks of one editor. What their dates say depends on the settings and on the day. */
export function createTaskViews(context: EditorContext): NodeViewRenderer {
  const { events } = context.services
  const actions = createTaskActions(context)
  const views = new Set<TaskItemComponent>()
  const showDates = () => views.forEach(view => view.showDate())
  const settings = useAppSettingsStore()
  context.onDestroy.push(
    events.on('new-day', showDates),
    watch(() => settings.dateTimeOptions, showDates),
  )

  return ({ node, editor, getPos }) => {
    const view = new TaskItemComponent(node, editor, getPos, actions, events, () => views.delete(view))
    views.add(view)
    return view
  }
}
