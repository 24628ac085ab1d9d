import { nextTick, onBeforeUnmount } from 'vue'
import type { EditorHandle } from '@/editor/EditorHandle'
import { useServices } from '@/services'
import { useRootStore } from '@/store'

/** The caret goes with the tab group that is worked in, and comes back to where it was. */
export function useGroupFocus({ id, groupId }: { id: string; groupId: string }, text: () => EditorHandle | null): void {
  const { events } = useServices()

  async function focusText(): Promise<void> {
    await nextTick()
    text()?.focusEditor(text()?.editor?.lastFocusPosition || 'start')
  }

  function enterGroup(): void {
    useRootStore().mutations.editorFocused(false)
    void focusText()
  }

  const place = `${groupId}-${id}`
  const stops = [
    events.on(`tab:focus-in-${place}`, enterGroup),
    events.on(`tab:focus-out-${place}`, () => text()?.blurEditor()),
    events.on(`sidebar:focus-document-${place}`, focusText),
  ]
  onBeforeUnmount(() => stops.forEach(stop => stop()))
}
