import { isMacOS } from '@tiptap/core'
import { Fragment, Slice } from '@tiptap/pm/model'
import type { PluginSpec } from '@tiptap/pm/state'

interface IdentifiedNodes {
  attributeName: string
  types: string[]
}

/** Takes the ids from what is pasted or dropped as a copy, so that it gets new ones. What only moves keeps them. */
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
        return new Slice(withoutIds(slice.content, options), slice.openStart, slice.openEnd)
      },
    },
  }
}

function withoutIds(fragment: Fragment, options: IdentifiedNodes): Fragment {
  const nodes = fragment.content.map(node => {
    if (node.isText) return node
    const attributes = options.types.includes(node.type.name)
      ? { ...node.attrs, [options.attributeName]: null }
      : node.attrs
    return node.type.create(attributes, withoutIds(node.content, options), node.marks)
  })
  return Fragment.fromArray(nodes)
}
