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

/** Notes whether the task at this place of the changed page has its date only from the line above. */
export function noteDate(tr: Transaction, pos: number, isInherited: boolean): void {
  tr.setMeta(heirsKey, { pos, isInherited })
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
        const noted = tr.getMeta(heirsKey) as { pos: number; isInherited: boolean } | undefined
        const others = heirs
          .map(heir => ({ ...heir, pos: tr.mapping.map(heir.pos) }))
          .filter(({ pos }) => pos !== noted?.pos)
        const node = noted?.isInherited ? tr.doc.nodeAt(noted.pos) : null
        return [...others, ...(node ? [{ pos: noted!.pos, dates: datesOf(node) }] : [])].filter(({ pos, dates }) => {
          const task = pos < tr.doc.content.size ? tr.doc.nodeAt(pos) : null
          return task?.type.name === TASK_NODE && datesOf(task) === dates
        })
      },
    },
  })
}
