import { starterKitSchema } from '@/shared/pageHtml'
import type { EditorConfig } from './EditorConfig'

/** The settings with which pages are edited. */
export function createPageConfig(page: {
  editable: boolean
  placeholder: string
  documentId: string | null
}): EditorConfig {
  const { editable, placeholder, documentId } = page
  return {
    editable,
    placeholder,
    starterKit: {
      ...starterKitSchema,
      // The lists have keys of their own.
      listKeymap: false,
      dropcursor: { color: '#677589', width: 2, class: 'drop-cursor' },
    },
    image: { documentId },
    autocomplete: { documentId },
    keyboardUtils: { documentId },
  }
}
