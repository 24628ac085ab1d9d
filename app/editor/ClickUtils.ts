import { Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import type { EditorContext } from './EditorContext'

/** Reports clicks that no other extension has handled. The editor on the phone opens its keyboard then. */
export function createClickUtils({ services: { events } }: EditorContext) {
  return Extension.create({
    name: 'clickUtils',
    priority: 1,

    addProseMirrorPlugins: () => [
      new Plugin({
        key: new PluginKey('clickUtils'),
        props: {
          handleClick(_view, _position, event) {
            events.emit('editor:focus-mobile', event)
            events.emit('editor:scroll-mobile', event)
            // With Ctrl the engine would select the whole block, and the next letter would replace it.
            return event.ctrlKey || event.metaKey
          },
        },
      }),
    ],
  })
}
