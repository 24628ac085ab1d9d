import { InputRule } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { JiraEntityType, projectKeyOf } from '@/shared/jira'
import { JiraIssue, JiraLink, JiraSearch } from '@/shared/pageHtml'
import type { EditorContext } from '../../EditorContext'
import { createEmbedView } from '../../embeds/createEmbedView'
import { createMentionNode } from '../createMentionNode'
import { mentionPasteRule } from '../mentionPasteRule'
import InlineJiraComponent from './InlineJiraComponent.vue'
import JiraInlineSearchComponent from './JiraInlineSearchComponent.vue'
import JiraMention from './JiraMention.vue'
import { addressOwners } from '../../marks/addressOwners'

addressOwners.push((address, { entities: { jira } }) =>
  jira.getJiraMatch(address).some(([, key = '']) => jira.getProjectByKey(projectKeyOf(key))),
)

/**
 * The mention of an issue. It is made when the key of a known issue is typed ("TRIP-12"), when its address is pasted,
 * or when an issue is dropped into the page.
 */
export function createJiraLink(context: EditorContext) {
  const { jira } = context.services.entities
  return createMentionNode(JiraLink, context, JiraMention).extend({
    addInputRules() {
      const rule = new InputRule({
        find: /(?<![\w/-])([A-Z][A-Z\d_]*-\d+)[ \u00a0]$/,
        handler: ({ state: { tr, schema }, range, match: [, key = ''] }) => {
          const issue = jira.getByKey(key)
          if (!issue) return null
          tr.replaceWith(range.from, range.to, [this.type.create({ id: key, url: issue.url }), schema.text(' ')])
          return undefined
        },
      })
      return [rule]
    },

    addPasteRules() {
      // The issue itself is loaded when the mention is drawn.
      const rule = mentionPasteRule(this.type, text =>
        jira
          .getJiraMatch(text)
          .map(({ 0: url, 1: id = '', index }) => ({ index, url, id }))
          .filter(({ id }) => jira.getProjectByKey(projectKeyOf(id))),
      )
      return [rule]
    },

    addProseMirrorPlugins() {
      const drop = new Plugin({
        key: new PluginKey('jira-drop'),
        props: {
          handleDrop: (view, { dataTransfer, clientX: left, clientY: top }) => {
            const id = dataTransfer?.getData('velnor/task') ?? ''
            const issue = id.startsWith(`${JiraEntityType.ISSUE}/`) && jira.getById(id)
            const place = issue && view.posAtCoords({ left, top })
            if (!issue || !place) return false
            view.dispatch(view.state.tr.insert(place.pos, this.type.create({ id: issue.key, url: issue.url })))
            return true
          },
        },
      })
      return [drop]
    },
  })
}

export function createJiraSearch(context: EditorContext) {
  return createMentionNode(JiraSearch, context, JiraInlineSearchComponent)
}

export function createJiraIssue(context: EditorContext) {
  context.bubbleMenuExceptions.add(JiraIssue.name)
  return JiraIssue.extend({
    addNodeView: () => createEmbedView(InlineJiraComponent, context),
    addKeyboardShortcuts: () => ({
      Space: () =>
        context.utils?.executeOnFocusedNodeOfType(JiraIssue.name, ({ attrs }) =>
          context.services.entities.jira.openModal(String(attrs.id), 'Editor'),
        ) ?? false,
    }),
  })
}
