import { useDocumentStore } from '@/store'
import { useHoverCard } from '@/ui/dropdown/useHoverCard'

const BESIDE_POINTER = 4
const loadPreview = () => import('./DocumentLinkPreview.vue')

interface PreviewedLink {
  /** Nothing where there is to be no preview. */
  documentId(): string | undefined
  /** The preview shows the place that links back to this page. */
  parentDocumentId(): string | null | undefined
}

/** Shows a linked page when the pointer rests on the link. */
export function useHoverPreview(link: PreviewedLink) {
  const { previewOpen, close, hoverListeners } = useHoverCard('page-preview', (x, y) => {
    const page = useDocumentStore().byId(link.documentId() ?? '')
    if (!page || page.archived) return null
    return {
      component: loadPreview,
      parent: { getBoundingClientRect: () => new DOMRect(x + BESIDE_POINTER, y + BESIDE_POINTER) },
      bind: { id: page.id, parentDocumentId: link.parentDocumentId() ?? undefined },
    }
  })
  return { previewOpen, hoverListeners: { ...hoverListeners, mousedown: close } }
}
