import { isMacOS } from '@tiptap/core'
import { Fragment, Slice } from '@tiptap/pm/model'
import type { PluginSpec } from '@tiptap/pm/state'
import { TASK_NODE } from '@/shared/pageHtml'
import type { UniqueIdOptions } from './UniqueId'

type IdentifiedNodes = Pick<UniqueIdOptions, 'attributeName' | 'types' | 'findMovedTasks' | 'generateID'>

/** The ids of the tasks that were last cut out, in any editor. */
let cutTasks: readonly string[] = []

/**
 * Gives new ids to what is pasted or dropped as a copy. What is only moved keeps its own.
 */
export function createPastedIds(options: IdentifiedNodes): Pick<PluginSpec<unknown>, 'view' | 'props'> {
  let isDraggedFromHere = false
  let isCopy = false

  return {
    view(editor) {
      const rememberOrigin = ({ target }: DragEvent) => {
        isDraggedFromHere = target instanceof Node && editor.dom.contains(target)
      }
      window.addEventListener('dragstart', rememberOrigin)
      return { destroy: () => window.removeEventListener('dragstart', rememberOrigin) }
    },
    props: {
      handleDOMEvents: {
        cut: ({ state }) => void (cutTasks = taskIdsIn(state.selection.content().content, options)),
        paste: () => void (isCopy = true),
        drop: (_view, event) => {
          const staysAtOrigin = isMacOS() ? event.altKey : event.ctrlKey
          if (!isDraggedFromHere || staysAtOrigin || event.dataTransfer?.effectAllowed === 'copy') isCopy = true
          isDraggedFromHere = false
        },
      },
      transformPasted(slice) {
        if (!isCopy) return slice
        isCopy = false
        const moved = cutTasks.length ? options.findMovedTasks(cutTasks) : []
        return new Slice(withNewIds(slice.content, options, moved), slice.openStart, slice.openEnd)
      },
    },
  }
}

function taskIdsIn(fragment: Fragment, { attributeName }: IdentifiedNodes): string[] {
  const ids: string[] = []
  fragment.descendants(({ type, attrs }) => {
    if (type.name === TASK_NODE) ids.push(String(attrs[attributeName]))
  })
  return ids
}

function withNewIds(fragment: Fragment, options: IdentifiedNodes, kept: readonly string[]): Fragment {
  const nodes = fragment.content.map(node => {
    if (node.isText) return node
    const { attributeName, types, generateID } = options
    const isCopied = types.includes(node.type.name) && !kept.includes(String(node.attrs[attributeName]))
    const attributes = isCopied ? { ...node.attrs, [attributeName]: generateID() } : node.attrs
    return node.type.create(attributes, withNewIds(node.content, options, kept), node.marks)
  })
  return Fragment.fromArray(nodes)
}
