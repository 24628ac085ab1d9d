import type { ComponentLoader } from '@/ui/shownComponent'

/** Dialogs that are opened by name: by workers, and by services that know no screens. */
export const namedModals = {
  DeleteDocumentModal: () => import('@/pages/dialogs/DeleteDocumentModal.vue'),
  FolderArchiveModal: () => import('@/pages/folders/FolderArchiveModal.vue'),
  FolderDeleteModal: () => import('@/pages/folders/FolderDeleteModal.vue'),
  NewSidebarModal: () => import('@/shell/layout/NewSidebarModal.vue'),
  UnsupportedFilesModal: () => import('@/shell/importLog/UnsupportedFilesModal.vue'),
} satisfies Record<string, ComponentLoader>

/** For names from elsewhere, and for dialogs of a part of the application that may not be there. */
export function modalNamed(name: string): ComponentLoader | undefined {
  return Object.hasOwn(namedModals, name) ? (namedModals as Record<string, ComponentLoader>)[name] : undefined
}
