/*
 * Turns a link whose title has the preview form into a node for a GitHub, Jira or Linear issue.
 * Other titles, and addresses that `isSafeAddress` refuses, give null.
 */
import type { Node } from '@tiptap/pm/model'
import type { Tokens } from 'marked'
import { isSafeAddress } from '@/shared/pageHtml/patterns'
import { createNode } from '../../pageNodes'

/** Links to issues say in their title what they are. */
export function readMention({ href, title, text }: Tokens.Link): Node[] | null {
  const kind = /^preview:velnor\/(github|jira|linear)\/(.*)$/.exec(title ?? '')
  if (!kind || !isSafeAddress(href)) return null
  const [, service, rest = ''] = kind
  if (service === 'github') return [createNode('github-link', { url: href, id: githubIdOf(href, rest === 'issue') })]
  if (service === 'jira') return [createNode('jira-link', { url: href, id: rest })]

  // "AB-1 Fix it" becomes the identifier "AB-1" and the title "Fix it"; a text that only repeats
  // the address leaves both empty.
  const [identifier = '', ...words] = text === href ? [] : text.replace(/\\([\\[\]`<$])/g, '$1').split(' ')
  return [createNode('linear-link', { url: href, id: rest, identifier, title: words.join(' ') })]
}

/** The id of the stored issue or pull request follows from its address. */
function githubIdOf(address: string, isIssue: boolean): string {
  // The title decides the kind, not the address: "/a/b/pull/5" without "issue" there gives
  // "github_PullRequest/a/b/pulls/5".
  const match = /^https:\/\/[^/]+\/([^/]+)\/([^/]+)\/(?:issues|pull)\/(\d+)/.exec(address)
  const [, owner = '', repository = '', number = ''] = match ?? []
  const kind = isIssue ? ['github_Issue', 'issues'] : ['github_PullRequest', 'pulls']
  return [kind[0], owner, repository, kind[1], number].join('/')
}
