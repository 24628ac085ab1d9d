import { nodePasteRule } from '@tiptap/core'
import type { AppServices } from '@/services'
import { githubIssueUrlPattern, githubPullRequestUrlPattern } from '@/shared/github'
import * as stored from '@/shared/pageHtml'
import type { EditorContext } from '../../EditorContext'
import { addressOwners } from '../../marks/addressOwners'
import { createMentionNode } from '../createMentionNode'
import GithubEditorComponent from './GithubEditorComponent.vue'
import GithubSearchComponent from './GithubSearchComponent.vue'

/** Only addresses at the connected account's site become mentions. */
function idOf(address: string, { entities: { github } }: AppServices): string | undefined {
  return github.getIntegration() ? github.parseUrl(address) : undefined
}
addressOwners.push((address, services) => idOf(address, services) !== undefined)

export function createGithubLink(context: EditorContext) {
  const { services } = context
  const open = (id: string) => services.entities.github.openModal(id, 'Editor')
  return createMentionNode(stored.GithubLink, context, GithubEditorComponent, open).extend({
    addPasteRules() {
      return [githubIssueUrlPattern, githubPullRequestUrlPattern].map(pattern =>
        nodePasteRule({
          type: this.type,
          // An address that is not ours must not be found at all: a refused match would undo the others.
          find: text =>
            [...text.matchAll(new RegExp(pattern, 'g'))]
              .filter(([url]) => idOf(url, services))
              .map(({ 0: url, index }) => ({ text: url, index })),
          getAttributes: ([url]) => ({ url, id: idOf(url, services) }),
        }),
      )
    },
  })
}

export function createGithubSearch(context: EditorContext) {
  return createMentionNode(stored.GithubSearch, context, GithubSearchComponent)
}
