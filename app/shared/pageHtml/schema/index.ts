import { getSchema, type Extensions } from '@tiptap/core'
import { Heading } from '@tiptap/extension-heading'
import { Subscript } from '@tiptap/extension-subscript'
import { Superscript } from '@tiptap/extension-superscript'
import { TableRow } from '@tiptap/extension-table'
import type { Schema } from '@tiptap/pm/model'
import { StarterKit, type StarterKitOptions } from '@tiptap/starter-kit'
import { BlockIds } from './blockId'
import { CodeBlock } from './codeBlock'
import { BlockKatex, Image, ImageComponent, InlineKatex, MermaidComponent, Youtube } from './embeds'
import { GithubLink, GithubSearch, JiraIssue, JiraLink, JiraSearch, LinearLink, LinearSearch } from './issues'
import { ListItem, TaskItemContent } from './lists'
import { Code, Diff, Highlight, Kbd, Link } from './marks'
import { Autocomplete, InlineDocumentLink, InlineEvent, TemplatePicker } from './mentions'
import { Paragraph } from './paragraph'
import { Table, TableCell, TableHeader } from './table'

export * from './blockId'
export * from './codeBlock'
export * from './embeds'
export * from './issues'
export * from './lists'
export * from './marks'
export * from './mentions'
export * from './paragraph'
export * from './storedAttributes'
export * from './table'

/** What the engine's starter set must leave out, because the page schema has a definition of its own. */
export const starterKitSchema: Partial<StarterKitOptions> = {
  paragraph: false,
  heading: false,
  hardBreak: false,
  listItem: false,
  code: false,
  codeBlock: false,
  link: false,
  trailingNode: false,
}

/**
 * Every node and mark of a stored page, without views, keys or commands of our own. The editor extends them one
 * by one and keeps this order: it decides how marks are nested in the stored text.
 */
export const pageExtensions: Extensions = [
  InlineDocumentLink,
  InlineEvent,
  GithubLink,
  GithubSearch,
  InlineKatex,
  BlockKatex,
  MermaidComponent,
  TaskItemContent,
  JiraLink,
  JiraSearch,
  LinearSearch,
  LinearLink,
  StarterKit.configure(starterKitSchema),
  Paragraph,
  ListItem,
  Heading,
  Table,
  TableRow,
  TableHeader,
  TableCell,
  Code,
  CodeBlock,
  BlockIds,
  Highlight,
  Youtube,
  Link,
  Subscript,
  Superscript,
  Image,
  ImageComponent,
  Autocomplete,
  TemplatePicker,
  JiraIssue,
  Kbd,
  Diff,
]

let schema: Schema | undefined

/** The schema of stored pages, for code that reads or writes them without an editor. */
export function pageSchema(): Schema {
  schema ??= getSchema(pageExtensions)
  return schema
}
