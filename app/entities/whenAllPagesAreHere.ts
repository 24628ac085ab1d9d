import type { AppServices } from '@/services'
import { ServiceKey } from '@/shared/constants'
import { useDocumentStore } from '@/store'

/**
 * For changes to every page that has something in common, such as a label. An import can take minutes, so the person is
 * told that it comes first.
 */
export async function whenAllPagesAreHere({ serviceRegistry }: Pick<AppServices, 'serviceRegistry'>): Promise<void> {
  const documents = useDocumentStore()
  if (documents.isLoaded) return
  const message = 'Your pages are still being read. The change follows as soon as all are here.'
  serviceRegistry.emit(ServiceKey.TOAST, 'message', { message })
  await documents.whenLoaded()
}
