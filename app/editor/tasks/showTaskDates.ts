import { getChangedRanges } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'
import { TASK_NODE } from '@/shared/pageHtml'
import { createTaskDate } from './taskDate'

type OnPress = (taskId: string, button: HTMLElement) => void

/** Puts the date behind the last word of each task, so that it wraps like a word. A task without text has none. */
export function showTaskDates(onPress: OnPress): Plugin<DecorationSet> {
  function createDate(end: number): Decoration {
    const toDOM = (view: EditorView, getPosition: () => number | undefined) => {
      // The task is looked up at each press: the engine may reuse the element for another one, for example when a task
      // is pasted over this one.
      const task = () => view.state.doc.resolve(getPosition()!).parent.attrs
      return createTaskDate(task(), button => onPress(String(task().id), button))
    }
    return Decoration.widget(end, toDOM, { side: 1, marks: [], key: 'date' })
  }

  /**
   * Adds or removes dates in the changed range. After most keys there is nothing to do, since the date has only moved
   * along.
   */
  function updateDates(dates: DecorationSet, doc: Node, from: number, to: number): DecorationSet {
    const outdated: Decoration[] = []
    const missing: Decoration[] = []
    doc.nodesBetween(from, to, (node, pos) => {
      if (node.type.name !== TASK_NODE) return !node.isTextblock
      const end = pos + node.nodeSize - 1
      const shown = dates.find(pos + 1, end)
      const isRight = hasWords(node) ? shown.length === 1 && shown[0]!.from === end : shown.length === 0
      if (isRight) return false
      outdated.push(...shown)
      if (hasWords(node)) missing.push(createDate(end))
      return false
    })
    // All at once: each single one would copy the others, of which a list can have thousands.
    return dates.remove(outdated).add(doc, missing)
  }

  const plugin: Plugin<DecorationSet> = new Plugin({
    key: new PluginKey('taskDates'),
    state: {
      init: (_config, { doc }) => updateDates(DecorationSet.empty, doc, 0, doc.content.size),
      apply(transaction, dates, _before, { doc }) {
        if (!transaction.docChanged) return dates
        const moved = dates.map(transaction.mapping, doc)
        return getChangedRanges(transaction).reduce(
          (all, { newRange }) => updateDates(all, doc, newRange.from, newRange.to),
          moved,
        )
      },
    },
    props: { decorations: state => plugin.getState(state) },
  })
  return plugin
}

function hasWords(node: Node): boolean {
  return node.children.some(({ isText, text }) => !isText || text!.trim() !== '')
}
