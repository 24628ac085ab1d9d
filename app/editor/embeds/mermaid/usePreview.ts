import { debounce } from 'lodash-es'
import { onScopeDispose, ref, watch, type Ref } from 'vue'
import { useDrawing } from './useDrawing'

const QUIET = 300
const LONGEST_WAIT = 450
/** Milliseconds before an error is shown. While somebody types, the source is wrong most of the time. */
const ERROR_DELAY = 500

/** Draws the source while it is typed. As long as it has an error, the last good picture stays. */
export function usePreview(text: Ref<string>) {
  const drawnText = ref(text.value)
  const drawing = useDrawing(drawnText)
  const svg = ref('')
  const errorMessage = ref<string[]>([])

  const renderMermaid = debounce(() => (drawnText.value = text.value), QUIET, { leading: true, maxWait: LONGEST_WAIT })
  watch(text, () => renderMermaid())
  onScopeDispose(() => renderMermaid.cancel())

  watch(drawing, (drawn, _previous, onCleanup) => {
    if (!drawn) return
    if (drawn.errorLines) {
      const errorTimeout = setTimeout(() => (errorMessage.value = drawn.errorLines), ERROR_DELAY)
      return onCleanup(() => clearTimeout(errorTimeout))
    }
    errorMessage.value = []
    svg.value = drawn.svg
  })

  return { svg, errorMessage }
}
