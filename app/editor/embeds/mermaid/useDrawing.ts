import { nextTick, shallowRef, watch, type WatchSource } from 'vue'
import { useAppSettingsStore } from '@/store'
import { keepSize, keptSize, type Size } from '../keptSizes'
import { drawDiagram, type Drawing } from './drawDiagram'

/** The picture of a diagram. If the source changes while it is drawn, the outdated picture is dropped. */
export function useDrawing(text: WatchSource<string | null>, { followsTheme = true } = {}) {
  const settings = useAppSettingsStore()
  const drawing = shallowRef<Drawing | null>(null)

  watch(
    [text, () => followsTheme && settings.theme],
    async ([source], _previous, onCleanup) => {
      if (source !== null) drawing.value ??= { svg: emptyPicture(source) }
      let outdated = false
      onCleanup(() => (outdated = true))
      // An editor that opens makes its views twice, and drops the first at once.
      await nextTick()
      if (outdated) return
      const drawn = source === null ? null : await drawDiagram(source, settings.theme === 'DARK')
      if (outdated) return
      drawing.value = drawn
      if (source !== null && drawn?.svg) keepSize(source, sizeOf(drawn.svg))
    },
    { immediate: true },
  )
  return drawing
}

function emptyPicture(text: string): string {
  const { width, height } = keptSize(text) ?? {}
  return width ? `<div style="max-width: ${width}px; aspect-ratio: ${width} / ${height}; margin: auto"></div>` : ''
}

function sizeOf(svg: string): Size {
  const [, width = 0, height = 0] = /^<svg[^>]* viewBox="\S+ \S+ ([\d.]+) ([\d.]+)"/.exec(svg)?.map(Number) ?? []
  return { width, height }
}
