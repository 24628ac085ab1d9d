import { onBeforeUnmount, shallowRef } from 'vue'
import { useServices } from '@/services'
import { useDocumentStore } from '@/store'

const OPEN_DELAY = 500
const CLOSE_DELAY = 150
const BESIDE_POINTER = 4
const NAME = 'page-preview'
const loadPreview = () => import('./DocumentLinkPreview.vue')

interface PreviewedLink {
  /** Nothing where there is to be no preview. */
  documentId(): string | undefined
  /** The preview shows the place that links back to this page. */
  parentDocumentId(): string | null | undefined
}

/** Shows a linked page when the pointer rests on the link, for as long as it stays on one of the two. */
export function useHoverPreview(link: PreviewedLink) {
  const { dropdown } = useServices()
  const previewOpen = shallowRef(false)
  let timer = 0

  function wait(delay: number, act: () => void): void {
    stay()
    timer = window.setTimeout(act, delay)
  }

  function stay(): void {
    clearTimeout(timer)
  }

  function open(x: number, y: number): void {
    const page = useDocumentStore().byId(link.documentId() ?? '')
    if (!page || page.archived) return
    dropdown.show({
      name: NAME,
      component: loadPreview,
      parent: { getBoundingClientRect: () => new DOMRect(x + BESIDE_POINTER, y + BESIDE_POINTER) },
      backdrop: false,
      retainFocus: true,
      animate: true,
      bind: { id: page.id, parentDocumentId: link.parentDocumentId() ?? undefined },
      on: { enter: stay, leave: mouseleave },
      onClose: () => (previewOpen.value = false),
    })
    previewOpen.value = true
  }

  function close(): void {
    stay()
    if (previewOpen.value) dropdown.hide(NAME)
  }

  /** With a button held down, text is being selected. */
  function mousemove({ clientX, clientY, buttons }: MouseEvent): void {
    if (previewOpen.value || buttons) stay()
    else wait(OPEN_DELAY, () => open(clientX, clientY))
  }

  function mouseleave(): void {
    wait(CLOSE_DELAY, close)
  }

  onBeforeUnmount(close)
  return { previewOpen, hoverListeners: { mousemove, mouseleave, mousedown: close } }
}
