import type { CodeBlockOptions } from '@tiptap/extension-code-block'
import type { HighlightOptions } from '@tiptap/extension-highlight'
import type { TableOptions } from '@tiptap/extension-table'
import type { StarterKitOptions } from '@tiptap/starter-kit'
import { blocksWithId } from '@/shared/pageHtml'
import type { UniqueIdOptions } from './ids/UniqueId'

interface PageOptions {
  documentId: string | null
}

/** The settings of one editor, each read by the extension that it is named after. */
export interface EditorConfig {
  editable: boolean
  placeholder: string
  highlight?: Partial<HighlightOptions>
  table?: Partial<TableOptions>
  codeblock?: Partial<CodeBlockOptions>
  uniqueId?: Partial<UniqueIdOptions>
  starterKit?: Partial<StarterKitOptions>
  image?: PageOptions
  autocomplete?: PageOptions
  keyboardUtils?: PageOptions
}

/** Whoever shows an editor lays its own values over these, name by name. */
export function defaultEditorConfig(): EditorConfig {
  return {
    editable: true,
    placeholder: "Type '/' for commands",
    highlight: { HTMLAttributes: { class: 'text-highlight' }, multicolor: true },
    table: { resizable: true, cellMinWidth: 80 },
    codeblock: { defaultLanguage: null },
    uniqueId: { types: blocksWithId },
  }
}
