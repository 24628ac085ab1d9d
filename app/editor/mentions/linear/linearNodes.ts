import { isLinearIssueUrl, linearIssueUrlPattern } from '@/shared/linear'
import * as stored from '@/shared/pageHtml'
import type { EditorContext } from '../../EditorContext'
import { addressOwners } from '../../marks/addressOwners'
import { createMentionNode } from '../createMentionNode'
import { mentionPasteRule } from '../mentionPasteRule'
import LinearEditorComponent from './LinearEditorComponent.vue'
import LinearSearchComponent from './LinearSearchComponent.vue'

addressOwners.push(
  (address, { entities }) => isLinearIssueUrl(address) && entities.linear.getIntegration() !== undefined,
)

export function createLinearLink(context: EditorContext) {
  const { entities } = context.services
  return createMentionNode(stored.LinearLink, context, LinearEditorComponent).extend({
    addPasteRules() {
      const rule = mentionPasteRule(this.type, text =>
        entities.linear.getIntegration()
          ? [...text.matchAll(new RegExp(linearIssueUrlPattern, 'gu'))].map(
              ({ 0: url, 1: identifier, 2: title = '', index }) => ({
                index,
                url,
                identifier,
                title: title.replaceAll('-', ' '),
              }),
            )
          : [],
      )
      return [rule]
    },
  })
}

export function createLinearSearch(context: EditorContext) {
  return createMentionNode(stored.LinearSearch, context, LinearSearchComponent)
}
