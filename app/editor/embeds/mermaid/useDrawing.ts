import { shallowRef, watch, type WatchSource } from 'vue'
import { useAppSettingsStore } from '@/store'
import { drawDiagram, type Drawing } from './drawDiagram'

/** The picture of a text. One that comes late, for an older text or a view that is gone, is dropped. */
export function useDrawing(text: WatchSource<string | null>, { followsTheme = true } = {}) {
  const settings = useAppSettingsStore()
  const drawing = shallowRef<Drawing | null>(null)

  watch(
    [text, () => followsTheme && settings.theme],
    async ([source], _previous, onCleanup) => {
      let outdated = false
      onCleanup(() => (outdated = true))
      const drawn = source === null ? null : await drawDiagram(source, settings.theme === 'DARK')
      if (!outdated) drawing.value = drawn
    },
    { immediate: true },
  )
  return drawing
}
