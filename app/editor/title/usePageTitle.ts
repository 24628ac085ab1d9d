import { computed, onBeforeUnmount, ref, watch } from 'vue'
import { useServices } from '@/services'
import { pageOfTab } from '@/shell/tabs/tabTitle'
import { FLUSH_EDITORS, useDocumentStore } from '@/store'

/** The title as it is being typed. The page gets it when the field is left, and with everything else that is saved. */
export function usePageTitle(entityId: string | null) {
  const { events } = useServices()
  const documents = useDocumentStore()
  const page = computed(() => (entityId ? pageOfTab(entityId) : null))
  const title = ref(page.value?.title ?? '')

  function save(): void {
    if (!page.value) return
    const { id, status, content, title: stored } = page.value
    const isUntouched = !title.value && (status === 'new' || content === '<p></p>')
    if (isUntouched || title.value === stored) return
    void documents.update({ id, title: title.value, updatedAt: new Date().toISOString() })
  }

  watch(
    () => page.value?.title,
    stored => (title.value = stored ?? ''),
  )
  const stop = events.on<string | undefined>(FLUSH_EDITORS, pageId => {
    if (pageId === undefined || pageId === page.value?.id) save()
  })
  onBeforeUnmount(() => {
    stop()
    save()
  })
  return { page, title, save }
}
