import { Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import type { EditorContext } from './EditorContext'

/** The last to hear of a click: tells the phone's editor of every tap. */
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
            // The engine would select the block around it, and the next letter would take its place.
            return event.ctrlKey || event.metaKey
          },
        },
      }),
    ],
  })
}
