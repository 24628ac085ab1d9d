import { inject, watch, type ShallowRef } from 'vue'
import type { EditorHandle } from '@/editor/EditorHandle'
import { TabInjectionKeys } from '@/shell/tabs/injectionKeys'
import { heightOf, placeAt } from './placeInText'

/** What stands at the top of the page. `PAGE_SCROLL` leads there only as long as the tab keeps its width. */
const PLACE = 'place'

/** A page that is opened again begins with the words that were at its top, also in a tab that has another width by now. */
export function useReadingPlace(editor: Readonly<ShallowRef<EditorHandle | null>>): void {
  const getScrollPosition = inject(TabInjectionKeys.GET_SCROLL_POSITION)!
  const setScrollPosition = inject(TabInjectionKeys.SET_SCROLL_POSITION)!

  watch(
    () => editor.value?.editor,
    (shown, _previous, onCleanup) => {
      const view = shown?.editor.view
      const scroller = view?.dom.closest('#editor-wrapper')
      if (!view || !scroller) return

      const top = () => scroller.getBoundingClientRect().top
      const place = getScrollPosition(PLACE)
      if (place) scroller.scrollTop += heightOf(view, place) - top()

      const keepPlace = () => setScrollPosition(placeAt(view, top()), PLACE)
      scroller.addEventListener('scroll', keepPlace, { passive: true })
      onCleanup(() => scroller.removeEventListener('scroll', keepPlace))
    },
    { flush: 'post' },
  )
}
