import type { CodeBlockOptions } from '@tiptap/extension-code-block'
import type { HighlightOptions } from '@tiptap/extension-highlight'
import type { TableOptions } from '@tiptap/extension-table'
import type { StarterKitOptions } from '@tiptap/starter-kit'
import { blocksWithId } from '@/shared/pageHtml'
import type { UniqueIdOptions } from './ids/UniqueId'

/** The settings of one editor. Each extension reads the entry of its name. */
export interface EditorConfig {
  editable: boolean
  placeholder: string
  highlight?: Partial<HighlightOptions>
  table?: Partial<TableOptions>
  codeblock?: Partial<CodeBlockOptions>
  uniqueId?: Partial<UniqueIdOptions>
  starterKit?: Partial<StarterKitOptions>
}

/** A component that shows an editor can replace single entries by its own. */
export function defaultEditorConfig(): EditorConfig {
  return {
    editable: true,
    placeholder: "Type '/' for commands",
    highlight: { HTMLAttributes: { class: 'text-highlight' }, multicolor: true },
    table: { resizable: true, cellMinWidth: 48 },
    codeblock: { defaultLanguage: null },
    uniqueId: { types: blocksWithId },
  }
}
