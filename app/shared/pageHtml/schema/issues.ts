import { Node } from '@tiptap/core'
import { isSafeAddress } from '../patterns/addresses'
import { addressAttribute, textAttribute, unstoredAttribute } from './storedAttributes'

/** An issue or pull request mentioned in a line. */
export const GithubLink = Node.create({
  name: 'github-link',
  priority: 51,
  group: 'inline',
  inline: true,
  atom: true,

  addAttributes: () => ({ id: textAttribute('id', ''), url: addressAttribute('url', isSafeAddress) }),
  parseHTML: () => [{ tag: 'github-link' }],
  renderHTML: ({ node }) => ['github-link', { url: String(node.attrs.url), id: String(node.attrs.id) }],
})

export const JiraLink = Node.create({
  name: 'jira-link',
  group: 'inline',
  inline: true,
  atom: true,

  addAttributes: () => ({
    id: textAttribute('id', ''),
    title: unstoredAttribute(''),
    key: unstoredAttribute(''),
    url: addressAttribute('url', isSafeAddress),
  }),
  parseHTML: () => [{ tag: 'jira-link' }],
  renderHTML: ({ node }) => ['jira-link', { id: String(node.attrs.id), url: String(node.attrs.url) }],
})

export const LinearLink = Node.create({
  name: 'linear-link',
  priority: 51,
  group: 'inline',
  inline: true,
  atom: true,

  addAttributes: () => ({
    id: textAttribute('id', ''),
    title: textAttribute('title', ''),
    identifier: textAttribute('identifier', ''),
    url: addressAttribute('url', isSafeAddress),
  }),
  parseHTML: () => [{ tag: 'linear-link' }],
  renderHTML: ({ node }) => {
    const { url, id, title, identifier } = node.attrs
    return ['linear-link', { url: String(url), id: String(id), title: String(title), identifier: String(identifier) }]
  },
})

/** An issue as a block of its own. */
export const JiraIssue = Node.create({
  name: 'jira-issue',
  group: 'block',
  atom: true,
  selectable: true,
  draggable: true,

  addAttributes: () => ({ id: textAttribute('id', ''), key: textAttribute('key', '') }),
  parseHTML: () => [{ tag: 'jira-issue' }],
  renderHTML: ({ node }) => ['jira-issue', { id: String(node.attrs.id), key: String(node.attrs.key) }],
})

/** The search boxes that become a mention once an issue is chosen. */
export const GithubSearch = issueSearch('github-search')
export const JiraSearch = issueSearch('jira-search')
export const LinearSearch = issueSearch('linear-search')

function issueSearch(name: string) {
  return Node.create({
    name,
    priority: 51,
    group: 'inline',
    inline: true,
    atom: true,

    addAttributes: () => ({ type: unstoredAttribute('inline') }),
    parseHTML: () => [{ tag: name }],
    renderHTML: () => [name],
  })
}
