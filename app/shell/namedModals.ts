import type { ComponentLoader } from '@/ui/shownComponent'

interface NamedModals {
  FolderArchiveModal: ComponentLoader
  FolderDeleteModal: ComponentLoader
  NewSidebarModal: ComponentLoader
  UnsupportedFilesModal: ComponentLoader
  /** These join with their features; until then nobody opens them. */
  SearchModal?: ComponentLoader
  SettingsModal?: ComponentLoader
  EventModal?: ComponentLoader
}

/** Dialogs that are opened by name: by workers, and by services that know no screens. */
export const namedModals: NamedModals = {
  FolderArchiveModal: () => import('@/pages/folders/FolderArchiveModal.vue'),
  FolderDeleteModal: () => import('@/pages/folders/FolderDeleteModal.vue'),
  NewSidebarModal: () => import('@/shell/layout/NewSidebarModal.vue'),
  UnsupportedFilesModal: () => import('@/shell/importLog/UnsupportedFilesModal.vue'),
}

/** For dialogs that come with a part of the application which may not be there. */
export function modalNamed(name: string): ComponentLoader | undefined {
  return (namedModals as Record<string, ComponentLoader>)[name]
}
