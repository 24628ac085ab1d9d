import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey, type EditorState, type Transaction } from '@tiptap/pm/state'
import { TASK_NODE } from '@/shared/pageHtml'

/** A task with the date of the line above, from which it was made. */
interface Heir {
  pos: number
  dates: string
}

const heirsKey = new PluginKey<readonly Heir[]>('inheritedDates')

const datesOf = ({ attrs }: Node) => [attrs.start, attrs.end, attrs.rrule].join()

/** Notes that the task at this place of the changed page has its date only from the line above. */
export function noteInheritedDate(tr: Transaction, pos: number): void {
  tr.setMeta(heirsKey, pos)
}

/** Whether the task has nothing but the date of the line above. As soon as somebody changes that, it is its own. */
export function hasInheritedDate(state: EditorState, pos: number): boolean {
  return heirsKey.getState(state)?.some(heir => heir.pos === pos) ?? false
}

/** Remembers it beside the page, so that it is neither saved nor undone. */
export function rememberInheritedDates(): Plugin {
  return new Plugin({
    key: heirsKey,
    state: {
      init: (): readonly Heir[] => [],
      apply(tr, heirs: readonly Heir[]) {
        if (!tr.docChanged) return heirs
        const added = tr.getMeta(heirsKey) as number | undefined
        const moved = heirs.map(heir => ({ ...heir, pos: tr.mapping.map(heir.pos) }))
        const node = added === undefined ? null : tr.doc.nodeAt(added)
        return [...moved, ...(node ? [{ pos: added!, dates: datesOf(node) }] : [])].filter(({ pos, dates }) => {
          const task = pos < tr.doc.content.size ? tr.doc.nodeAt(pos) : null
          return task?.type.name === TASK_NODE && datesOf(task) === dates
        })
      },
    },
  })
}
