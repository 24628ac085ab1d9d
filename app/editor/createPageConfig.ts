import { starterKitSchema } from '@/shared/pageHtml'
import type { EditorConfig } from './EditorConfig'

/** Settings for editors of whole pages. */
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
      // `app/editor/lists` has its own keys for lists.
      listKeymap: false,
      dropcursor: { color: '#677589', width: 2, class: 'drop-cursor' },
    },
    image: { documentId },
    autocomplete: { documentId },
    keyboardUtils: { documentId },
  }
}
