import { useDocumentStore } from '@/store'
import { useHoverCard } from '@/ui/dropdown/useHoverCard'

const BESIDE_POINTER = 4
const loadPreview = () => import('./DocumentLinkPreview.vue')

interface PreviewedLink {
  /** Undefined if no preview should be shown. */
  documentId(): string | undefined
  /** The page with the link. If the linked page links back to it, the preview shows that place. */
  parentDocumentId(): string | null | undefined
}

/** Shows a preview of the linked page while the pointer rests on the link. */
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
