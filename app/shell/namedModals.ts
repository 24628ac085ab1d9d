import type { ComponentLoader } from '@/ui/shownComponent'

/** Dialogs that are opened by name: by workers, and by services that know no screens. */
export const namedModals = {
  FolderArchiveModal: () => import('@/pages/folders/FolderArchiveModal.vue'),
  FolderDeleteModal: () => import('@/pages/folders/FolderDeleteModal.vue'),
  UnsupportedFilesModal: () => import('@/shell/importLog/UnsupportedFilesModal.vue'),
} satisfies Record<string, ComponentLoader>
