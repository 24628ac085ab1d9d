import { debounce } from 'lodash-es'
import { onBeforeUnmount } from 'vue'
import { useDocumentStore } from '@/store'

/** Milliseconds. */
const PAUSE = 250
const LONGEST_WAIT = 1250
const LEFT_ALONE = 10_000

interface TypedTitle {
  pageId: () => string | undefined
  /** Empty if there are only blanks. */
  title: () => string
  save: () => void
}

/**
 * Answers what to call at each letter of a title. At each pause the title is kept for the next start. The page and its
 * file are renamed only when the caret leaves, or when nothing was typed for a while, so that other devices see it. An
 * empty title always waits for the caret: somebody is about to write another.
 */
export function useTypedTitle({ pageId, title, save }: TypedTitle): () => void {
  const documents = useDocumentStore()
  const keep = debounce(() => documents.keepTitle(pageId() ?? '', title()), PAUSE, { maxWait: LONGEST_WAIT })
  const saveLater = debounce(() => title() && save(), LEFT_ALONE)
  onBeforeUnmount(() => {
    keep.cancel()
    saveLater.cancel()
  })
  return () => {
    keep()
    saveLater()
  }
}
