import { Node } from '@tiptap/core'
import type { Attrs, Node as PageNode } from '@tiptap/pm/model'
import { flagAttribute, present, textAttribute, unstoredAttribute, type StoredElementSpec } from './storedAttributes'

/** A link to a page. Its id is "new" until a page is chosen; meanwhile `value` is what was typed behind "[[". */
export const InlineDocumentLink = Node.create({
  name: 'inlineDocumentLink',
  group: 'inline',
  inline: true,
  atom: true,

  addAttributes: () => ({
    id: textAttribute('id', 'new'),
    value: unstoredAttribute(''),
    title: textAttribute('title', ''),
    /** The link shows the page itself, as `![[Plan]]` does. */
    preview: flagAttribute('preview', null),
    /** What follows the page in a markdown link, from its "#" or "|" on: "#Goals|the goals". */
    oc: textAttribute('oc'),
    origin: unstoredAttribute('markdown'),
  }),
  parseHTML: () => [{ tag: 'inline-document-link' }, { tag: 'vue-document' }],
  renderHTML: ({ node }) => storedPageLink(node.attrs),
})

/** The text as which a link is stored that has no page yet. An empty field is none. */
export function unfinishedLink({ type, attrs }: PageNode): string | null {
  const isUnfinished = type.name === InlineDocumentLink.name && attrs.id === 'new' && Boolean(attrs.value)
  return isUnfinished ? `[[${String(attrs.value)}` : null
}

export function storedPageLink({ id, preview, oc, title }: Attrs): StoredElementSpec {
  return ['inline-document-link', { id: String(id), ...present({ preview, oc, title }) }]
}

export const InlineEvent = Node.create({
  name: 'inlineEvent',
  group: 'inline',
  inline: true,
  atom: true,

  addAttributes: () => ({
    id: textAttribute('id', 'new'),
    value: unstoredAttribute(''),
    /** What the event was called, and when it was: "2024-01-05". Shown once the calendar no longer has the event. */
    name: textAttribute('name', ''),
    day: textAttribute('day', ''),
  }),
  parseHTML: () => [{ tag: 'inline-event' }],
  renderHTML: ({ node: { attrs } }) => [
    'inline-event',
    { id: String(attrs.id), ...present({ name: attrs.name, day: attrs.day }) },
  ],
})

/** Waits in a page until its template is chosen. */
export const TemplatePicker = Node.create({
  name: 'templatePicker',
  group: 'inline',
  inline: true,
  atom: true,

  addAttributes: () => ({ id: textAttribute('id', 'new'), value: unstoredAttribute('') }),
  parseHTML: () => [{ tag: 'template-picker' }],
  renderHTML: ({ node }) => ['template-picker', { id: String(node.attrs.id) }],
})

/** A slash command kept as text by another writer; the editor itself never inserts one. */
export const Autocomplete = Node.create({
  name: 'autocomplete',
  group: 'inline',
  inline: true,
  atom: true,
  selectable: false,

  addAttributes: () => ({ id: textAttribute('data-autocomplete') }),
  parseHTML: () => [{ tag: 'span[data-autocomplete]' }],
  renderHTML: ({ node }) => ['span', autocompleteAttribute(node.attrs), commandText(node.attrs)],
  renderText: ({ node }) => commandText(node.attrs),
})

function autocompleteAttribute({ id }: Record<string, unknown>): Record<string, string> {
  return present({ 'data-autocomplete': id })
}

function commandText({ id }: Record<string, unknown>): string {
  return typeof id === 'string' ? `/${id}` : '/'
}
