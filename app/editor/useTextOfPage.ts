import { watch } from 'vue'
import type { Document } from '@/shared/records'
import { useDocumentStore } from '@/store'

/**
 * Pages of a large vault are loaded without their texts at first. This asks for the text of the shown page right away.
 */
export function useTextOfPage(shownPage: () => Document | null): void {
  const missing = () => {
    const page = shownPage()
    return page?.content === undefined ? page?.id : undefined
  }
  watch(missing, pageId => pageId && void useDocumentStore().textOf(pageId), { immediate: true })
}
