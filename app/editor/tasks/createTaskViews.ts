import type { NodeViewRenderer } from '@tiptap/core'
import { effectScope, watch } from 'vue'
import { useAppSettingsStore, useDailyDocStore } from '@/store'
import type { EditorContext } from '../EditorContext'
import type { TaskActions } from './createTaskActions'
import { TaskItemComponent } from './TaskItemComponent'
import './tasks.css'

/**
 * Draws the tasks of one editor. Their dates are drawn again when the date format is changed, and as time goes on
 * ("Today", "Tomorrow").
 */
export function createTaskViews(
  { services: { events }, onDestroy }: EditorContext,
  actions: TaskActions,
): NodeViewRenderer {
  const views = new Set<TaskItemComponent>()
  const showDates = () => views.forEach(view => view.showDate())
  // The component that shows the page first can go before the editor does.
  const scope = effectScope(true)
  scope.run(() => watch([() => useAppSettingsStore().dateTimeOptions, () => useDailyDocStore().now], showDates))
  onDestroy.push(() => scope.stop())

  return ({ node, editor }) => {
    const view = new TaskItemComponent(node, {
      events,
      toggle: id => actions.toggle(editor, id),
      showDates: (id, anchor) => actions.showDates(editor, id, anchor),
      onDestroy: ended => views.delete(ended),
    })
    views.add(view)
    return view
  }
}
