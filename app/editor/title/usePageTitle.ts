import { computed, onBeforeUnmount, ref, watch } from 'vue'
import { useServices } from '@/services'
import type { Document } from '@/shared/records'
import { pageOfTab } from '@/shell/tabs/tabTitle'
import { FLUSH_EDITORS, useDocumentStore } from '@/store'
import { useTypedTitle } from './useTypedTitle'

/** The title while it is typed. It is saved when the field loses the focus, and whenever the text of the page is saved. */
export function usePageTitle(entityId: string | null) {
  const { events } = useServices()
  const documents = useDocumentStore()
  const page = computed(() => (entityId ? pageOfTab(entityId) : null))
  const title = ref(page.value?.title ?? '')

  /** A title of blanks only counts as empty. */
  const name = computed(() => (title.value.trim() ? title.value : ''))

  const isUntouched = ({ status, content }: Document) => !name.value && (status === 'new' || content === '<p></p>')

  function save(): void {
    if (!page.value) return
    if (isUntouched(page.value) || name.value === page.value.title) return documents.keepTitle(page.value.id, '')
    void documents.update({ id: page.value.id, title: name.value, updatedAt: new Date().toISOString() })
  }

  function leave(): void {
    save()
    title.value = page.value && isUntouched(page.value) ? page.value.title : name.value
  }

  const keepTyped = useTypedTitle({ pageId: () => page.value?.id, title: () => name.value, save })

  function type(text: string): void {
    title.value = text
    keepTyped()
  }

  /** Takes over a title that was changed elsewhere, unless somebody has typed here since. */
  watch(
    () => page.value?.title ?? '',
    (stored, before) => {
      if (title.value === before) title.value = stored
    },
  )
  const stop = events.on(FLUSH_EDITORS, pageId => {
    if (pageId === undefined || pageId === page.value?.id) save()
  })
  onBeforeUnmount(() => {
    stop()
    save()
  })
  return { page, title, type, leave }
}
