import { isHistoryTransaction } from '@tiptap/pm/history'
import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey, type EditorState, type Transaction } from '@tiptap/pm/state'
import { AttrStep } from '@tiptap/pm/transform'
import { TASK_NODE } from '@/shared/pageHtml'

/** A task that was made with the date of the line above. */
interface Heir {
  pos: number
  dates: string
  /** Somebody has set a date since, be it the same. */
  isOwn: boolean
}

const heirsKey = new PluginKey<readonly Heir[]>('inheritedDates')

const datesOf = (node: Node | null) => [node?.attrs.start, node?.attrs.end, node?.attrs.rrule].join()

/** Notes that the task at this place of the changed page has its date only from the line above. */
export function noteInheritedDate(tr: Transaction, pos: number): void {
  tr.setMeta(heirsKey, pos)
}

/** Whether the task has nothing but the date of the line above. As soon as somebody sets one, it is its own. */
export function hasInheritedDate(state: EditorState, pos: number): boolean {
  const heir = heirsKey.getState(state)?.find(each => each.pos === pos)
  return heir !== undefined && !heir.isOwn && heir.dates === datesOf(state.doc.nodeAt(pos))
}

/** Remembers it beside the page, so that it is not saved. */
export function rememberInheritedDates(): Plugin {
  return new Plugin({
    key: heirsKey,
    state: {
      init: (): readonly Heir[] => [],
      apply(tr, heirs: readonly Heir[]) {
        if (!tr.docChanged) return heirs
        const added = tr.getMeta(heirsKey) as number | undefined
        const heir = added === undefined ? [] : [{ pos: added, dates: datesOf(tr.doc.nodeAt(added)), isOwn: false }]
        return [...heir, ...heirs.map(former => follow(former, tr))].filter(
          ({ pos }) => pos < tr.doc.content.size && tr.doc.nodeAt(pos)?.type.name === TASK_NODE,
        )
      },
    },
  })
}

function follow({ pos: formerPos, dates, isOwn }: Heir, tr: Transaction): Heir {
  const pos = tr.mapping.map(formerPos)
  const isSet = tr.steps.some((step, at) => {
    const isDate = step instanceof AttrStep && ['start', 'rrule'].includes(step.attr)
    return isDate && tr.mapping.slice(at + 1).map(step.pos) === pos
  })
  // Undo gives it back the date of the line above.
  if (isHistoryTransaction(tr)) return { pos, dates, isOwn: isOwn && !isSet }
  return { pos, dates, isOwn: isOwn || isSet || dates !== datesOf(tr.doc.nodeAt(pos)) }
}
