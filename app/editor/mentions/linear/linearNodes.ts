import { nodePasteRule } from '@tiptap/core'
import { isLinearIssueUrl, linearIssueUrlPattern } from '@/shared/linear'
import * as stored from '@/shared/pageHtml'
import type { EditorContext } from '../../EditorContext'
import { addressOwners } from '../../marks/addressOwners'
import { createMentionNode } from '../createMentionNode'
import LinearEditorComponent from './LinearEditorComponent.vue'
import LinearSearchComponent from './LinearSearchComponent.vue'

addressOwners.push(
  (address, { entities }) => isLinearIssueUrl(address) && entities.linear.getIntegration() !== undefined,
)

export function createLinearLink(context: EditorContext) {
  const { entities } = context.services
  const open = (id: string) => entities.linear.openModal(id, 'Editor')
  return createMentionNode(stored.LinearLink, context, LinearEditorComponent, open).extend({
    addPasteRules() {
      return [
        nodePasteRule({
          type: this.type,
          find: text =>
            entities.linear.getIntegration()
              ? [...text.matchAll(new RegExp(linearIssueUrlPattern, 'gu'))].map(({ 0: url, index }) => ({
                  text: url,
                  index,
                }))
              : [],
          getAttributes([url]) {
            const [, identifier, title = ''] = linearIssueUrlPattern.exec(url) ?? []
            return { url, identifier, title: title.replaceAll('-', ' ') }
          },
        }),
      ]
    },
  })
}

export function createLinearSearch(context: EditorContext) {
  return createMentionNode(stored.LinearSearch, context, LinearSearchComponent)
}
