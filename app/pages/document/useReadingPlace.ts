import { debounce } from 'lodash-es'
import { inject, onBeforeUnmount, watch, type ShallowRef } from 'vue'
import type { EditorHandle } from '@/editor/EditorHandle'
import { showPlace } from '@/editor/showPlace'
import { TabInjectionKeys } from '@/shell/tabs/injectionKeys'
import { heightOf, placeAt } from './placeInText'

/** What stands at the top of the page. `PAGE_SCROLL` leads there only as long as the tab keeps its width. */
const PLACE = 'place'
/** Milliseconds. To measure a long page at each step of the wheel would be felt. */
const REST = 100

/**
 * A page that is opened again begins with the words that were at its top, also in a tab that has another width by now. In
 * a tab that has yet to scroll it, the caret can be seen: the next letter goes there.
 */
export function useReadingPlace(editor: Readonly<ShallowRef<EditorHandle | null>>): void {
  const getScrollPosition = inject(TabInjectionKeys.GET_SCROLL_POSITION)!
  const setScrollPosition = inject(TabInjectionKeys.SET_SCROLL_POSITION)!

  function findText() {
    const view = editor.value?.editorInstance?.view
    const scroller = view?.dom.closest('#editor-wrapper')
    return view && scroller ? { view, scroller, area: scroller.getBoundingClientRect() } : null
  }

  const keepPlace = debounce(() => {
    const text = findText()
    if (text) setScrollPosition(placeAt(text.view, text.area.top), PLACE)
  }, REST)

  watch(
    () => editor.value?.editor,
    (shown, _previous, onCleanup) => {
      const text = findText()
      if (!shown || !text) return

      const { view, scroller, area } = text
      const place = getScrollPosition(PLACE)
      if (place) scroller.scrollTop += heightOf(view, place) - area.top
      else if (place === undefined && shown.lastFocusPosition) {
        const caret = () => Math.min(shown.lastFocusPosition, view.state.doc.content.size)
        showPlace(view.dom, { measure: () => view.coordsAtPos(caret()) })
      }

      scroller.addEventListener('scroll', keepPlace, { passive: true })
      onCleanup(() => scroller.removeEventListener('scroll', keepPlace))
    },
    { flush: 'post' },
  )
  onBeforeUnmount(() => keepPlace.flush())
}
