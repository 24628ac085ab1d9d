import type { Node } from '@tiptap/pm/model'
import type { Tokens } from 'marked'
import { EntityType } from '@/shared/constants'
import { findAddressedFile, isSafeAddress } from '@/shared/pageHtml/patterns'
import { withSlashes, type ConversionContext } from '../../ConversionContext'
import { createNode } from '../../pageNodes'

/**
 * Reads links that say in their title what they lead to. These are issues, and pages whose names do not fit between
 * "[[" and "]]": `[Bob #1](Bob%20%231.md "preview:velnor/page")`.
 */
export function readMention({ href, title, text }: Tokens.Link, context: ConversionContext): Node[] | null {
  if (title === 'preview:velnor/page') return readPagePath(href, text, context)
  const kind = /^preview:velnor\/(github|jira|linear)\/(.*)$/.exec(title ?? '')
  if (!kind || !isSafeAddress(href)) return null
  const [, service, rest = ''] = kind
  if (service === 'github') return [createNode('github-link', { url: href, id: githubIdOf(href, rest === 'issue') })]
  if (service === 'jira') return [createNode('jira-link', { url: href, id: rest })]

  const [identifier = '', ...words] = text === href ? [] : text.replace(/\\([\\[\]`<$])/g, '$1').split(' ')
  return [createNode('linear-link', { url: href, id: rest, identifier, title: words.join(' ') })]
}

function readPagePath(href: string, text: string, { storage, vaultId, entity, spellings }: ConversionContext) {
  const file = findAddressedFile(href, withSlashes(entity.filepath ?? '', storage.sep))?.replaceAll('/', storage.sep)
  const page = file ? storage.getByFilepath(vaultId, EntityType.DOCUMENT, file) : undefined
  if (!page || (spellings && page.filepath !== file)) return null
  const name = text.replace(/\\([\\[\]])/g, '$1')
  const anchor = /#.*$/.exec(href)?.[0].replaceAll('%20', ' ') ?? ''
  const oc = anchor + (name === page.title ? '' : `|${name}`)
  return [createNode('inlineDocumentLink', { id: page.id, title: page.title ?? '', oc: oc || null, preview: null })]
}

/** The id of the stored issue or pull request follows from its address. */
function githubIdOf(address: string, isIssue: boolean): string {
  const match = /^https:\/\/[^/]+\/([^/]+)\/([^/]+)\/(?:issues|pull)\/(\d+)/.exec(address)
  const [, owner = '', repository = '', number = ''] = match ?? []
  const kind = isIssue ? ['github_Issue', 'issues'] : ['github_PullRequest', 'pulls']
  return [kind[0], owner, repository, kind[1], number].join('/')
}
