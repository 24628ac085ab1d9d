import { Plugin, PluginKey } from '@tiptap/pm/state'
import { namesVideo, videoStartOf, Youtube } from '@/shared/pageHtml'
import type { EditorContext } from '../../EditorContext'
import { hasName } from '../../marks/addressOwners'
import { asPasted } from '../../paste/pasting'
import { createEmbedView } from '../createEmbedView'
import { insertBlocks } from '../insertBlocks'
import YoutubeComponent from './YoutubeComponent.vue'

/** A video in a page. Pasting the address of a video, and nothing else, inserts its player. */
export function createYoutube(context: EditorContext) {
  context.bubbleMenuExceptions.add(Youtube.name)

  return Youtube.extend({
    addNodeView: () => createEmbedView(YoutubeComponent, context),

    addKeyboardShortcuts() {
      return {
        Space: ({ editor: { state, view } }) =>
          context.utils?.executeOnFocusedNodeOfType(this.name, ({ attrs }) => {
            view.dispatch(state.tr.setNodeAttribute(state.selection.from, 'open', !attrs.open))
          }) ?? false,
      }
    },

    addProseMirrorPlugins() {
      return [
        new Plugin({
          key: new PluginKey('youtubePaste'),
          props: {
            handlePaste: ({ state, dispatch }, _event, { content }) => {
              const { selection, tr } = state
              const src = content.textBetween(0, content.size, '\n', '\ufffc').trim()
              if (selection.$from.parent.type.spec.code || !namesVideo(src) || hasName(state)) return false
              insertBlocks(tr, [this.type.create({ src, start: videoStartOf(src) })])
              dispatch(asPasted(tr, { isFinished: true }))
              return true
            },
          },
        }),
      ]
    },
  })
}
