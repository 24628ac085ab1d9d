import { starterKitSchema } from '@/shared/pageHtml'
import type { EditorConfig } from './EditorConfig'

/** Settings for editors of whole pages. */
export function createPageConfig(page: Pick<EditorConfig, 'editable' | 'placeholder'>): EditorConfig {
  return {
    ...page,
    starterKit: {
      ...starterKitSchema,
      // `app/editor/lists` has its own keys for lists.
      listKeymap: false,
      dropcursor: { color: '#677589', width: 2, class: 'drop-cursor' },
    },
  }
}
