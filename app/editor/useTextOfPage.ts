import { watch } from 'vue'
import type { Document } from '@/shared/records'
import { useDocumentStore } from '@/store'

/** While a large vault is opened, the text of a page that is looked at comes before all others. */
export function useTextOfPage(shownPage: () => Document | null): void {
  const missing = () => {
    const page = shownPage()
    return page?.content === undefined ? page?.id : undefined
  }
  watch(missing, pageId => pageId && void useDocumentStore().textOf(pageId), { immediate: true })
}
