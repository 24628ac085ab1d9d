import type { Node } from '@tiptap/pm/model'
import { decodeHTMLStrict } from 'entities/decode'
import type { Tokens } from 'marked'
import { EntityType } from '@/shared/constants'
import { getIssueId, getPullRequestId, parseGithubUrl, resolveId } from '@/shared/github'
import { createNode } from '@/shared/markdown/pageNodes'
import { withoutTitle } from '@/shared/pageHtml/linkWords'
import { findAddressedFile, isSafeAddress } from '@/shared/pageHtml/patterns'
import { withSlashes, type ConversionContext } from '../../ConversionContext'

/**
 * Reads links that say in their title what they lead to. These are issues, and pages whose names do not fit between
 * "[[" and "]]": `[Bob #1](Bob%20%231.md "preview:velnor/page")`.
 */
export function readMention({ href, title, text }: Tokens.Link, context: ConversionContext): Node[] | null {
  if (title === 'preview:velnor/page') {
    const link = readPageAddress(href, text.replace(/\\([\\[\]])/g, '$1'), context)
    return link && [link]
  }
  const [url, name] = [decodeHTMLStrict(href), text.replace(/\\([\\[\]`<$])/g, '$1')]
  const mention = readIssueAddress(url, name === href ? url : name, title)
  return mention && [mention]
}

export function readIssueAddress(url: string, name: string, title: string | null | undefined): Node | null {
  const kind = /^preview:velnor\/(github|jira|linear)\/(.*)$/.exec(title ?? '')
  if (!kind || !isSafeAddress(url)) return null
  const [, service, rest = ''] = kind
  if (service === 'github') {
    const id = githubIdOf(url, rest === 'issue')
    return id ? createNode('github-link', { url, id }) : null
  }
  if (service === 'jira') return createNode('jira-link', { url, id: rest })

  const [identifier = '', ...words] = name === url ? [] : name.split(' ')
  return createNode('linear-link', { url, id: rest, identifier, title: words.join(' ') })
}

/** A link to the page whose file is at this address. */
export function readPageAddress(href: string, name: string, context: ConversionContext): Node | null {
  const { storage, vaultId, entity, spellings } = context
  const file = findAddressedFile(href, withSlashes(entity.filepath ?? '', storage.sep))?.replaceAll('/', storage.sep)
  const page = file ? storage.getByFilepath(vaultId, EntityType.DOCUMENT, file) : undefined
  if (!page || (spellings && page.filepath !== file)) return null
  const anchor = /#.*/.exec(href)?.[0].replaceAll('%20', ' ') ?? ''
  const title = page.title ?? ''
  const oc = withoutTitle(`${anchor}|${name}`, withSlashes(file!, storage.sep), title)
  return createNode('inlineDocumentLink', { id: page.id, title, oc, preview: null })
}

/** The address of a pull request can be that of an issue, so the file says which it is. */
function githubIdOf(address: string, isIssue: boolean): string | null {
  const item = resolveId(parseGithubUrl(address))
  return item && (isIssue ? getIssueId : getPullRequestId)(item.repository, item.id)
}
