/*
 * Saves the clip of a page, and first looks whether another page holds the same issue. If none
 * does, the clip is added at once. Otherwise a modal names both pages, and the clip moves only if
 * the new page is chosen. Both ways end in the inner `save`, which does the tracking and the error
 * message.
 */
import { trackerOf, trackers } from '@/entities/integration/trackers'
import type { AppServices } from '@/services'
import type { Document } from '@/shared/records'
import { useIntegrationDataStore } from '@/store'
import type { TrackingActionSource } from '@/tracking'
import type { CloseModal } from '@/ui/modal/modalKey'
import ClipConflictsModal from './ClipConflictsModal.vue'

/** Ties a page to an issue or an address. An issue belongs to one page, so taking it from another is asked about. */
export async function saveClip(
  { entities, modalStack, tracking, utils }: AppServices,
  page: Document,
  clip: string,
  source?: TrackingActionSource,
): Promise<void> {
  const tracker = trackerOf(clip)
  // A plain address has no tracker, so no holder is looked for and several pages can have it.
  const holder = tracker && (await entities.page.whenFoundByClipId(clip))

  // `saving` has already started when it is passed in. A failure is caught here, so the returned
  // promise still resolves and only a successful save is tracked.
  async function save(action: 'Add Clip' | 'Replace Clip', saving: Promise<void>): Promise<void> {
    try {
      await saving
      const sourceMeta = tracker ? trackers[tracker].name : 'Url'
      tracking.trackEventV2('Page', { action, source, sourceMeta, entityId: page.id })
    } catch (error) {
      console.error(`The clip of page ${page.id} was not saved`, error)
      utils.showErrorNotification('The clip could not be saved')
    }
  }

  if (!holder) return save('Add Clip', entities.page.clipPage(page.id, clip))
  const [oldPage, newPage] = [holder, page].map(shown => entities.page.displayTitle(shown))
  await modalStack.show({
    component: ClipConflictsModal,
    bind: { type: 'page', oldIssue: labelOf(clip), oldPage, newPage },
    on: {
      old: (close: CloseModal) => close(),
      // Closes after a failed save too, as `save` does not reject.
      new: (close: CloseModal) => save('Replace Clip', entities.page.replaceClip(holder.id, page.id, clip)).then(close),
    },
  })
}

function labelOf(id: string): string {
  const item = useIntegrationDataStore().byId(id)
  if (!item) return 'issue'
  const { key, text, identifier, number, title } = item as Record<string, string | number | undefined>
  // A Linear item gives its identifier and title. One without an identifier falls back to its
  // number, as in '#12 Fix login'.
  return trackerOf(id) === 'jira' ? `${key} ${text}` : `${identifier ?? `#${number}`} ${title}`
}
