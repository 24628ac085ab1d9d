import type { AppServices } from '@/services'
import { githubItemUrlPattern } from '@/shared/github'
import * as stored from '@/shared/pageHtml'
import type { EditorContext } from '../../EditorContext'
import { addressOwners } from '../../marks/addressOwners'
import { createMentionNode } from '../createMentionNode'
import { mentionPasteRule } from '../mentionPasteRule'
import GithubEditorComponent from './GithubEditorComponent.vue'
import GithubSearchComponent from './GithubSearchComponent.vue'

/** The id of the item at an address. Undefined if the address is not on the site of the connected account. */
function idOf(address: string, { entities: { github } }: AppServices): string | undefined {
  return github.getIntegration() ? github.parseUrl(address) : undefined
}
addressOwners.push((address, services) => idOf(address, services) !== undefined)

export function createGithubLink(context: EditorContext) {
  const { services } = context
  return createMentionNode(stored.GithubLink, context, GithubEditorComponent).extend({
    addPasteRules() {
      const rule = mentionPasteRule(this.type, text =>
        [...text.matchAll(new RegExp(githubItemUrlPattern, 'g'))]
          .map(({ 0: url, index }) => ({ index, url, id: idOf(url, services) }))
          .filter(({ id }) => id),
      )
      return [rule]
    },
  })
}

export function createGithubSearch(context: EditorContext) {
  return createMentionNode(stored.GithubSearch, context, GithubSearchComponent)
}
