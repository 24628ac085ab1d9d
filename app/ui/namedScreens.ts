import { shallowReactive, type Component } from 'vue'
import { resolveComponent, type ComponentLoader } from './shownComponent'

/**
 * Dialogs that are opened by name, from workers and from floors that know no screens. A feature fills its entries
 * in its install file, and can declare new ones there:
 *
 *     declare module '@/ui/namedScreens' {
 *       interface NamedModals {
 *         RenameModal: ComponentLoader
 *       }
 *     }
 *     namedModals.RenameModal = () => import('./RenameModal.vue')
 */
export interface NamedModals {
  /** Asks before a page is deleted. */
  DeleteDocumentModal: ComponentLoader
  /** Asks what becomes of the pages of a folder that is archived. */
  FolderArchiveModal: ComponentLoader
  /** The same for one that is deleted. */
  FolderDeleteModal: ComponentLoader
  /** Tells that views have moved into the sidebar. */
  NewSidebarModal: ComponentLoader
  /** Asks whether the window closes although something would be lost. */
  UnsavedModal: ComponentLoader
  /** The files that an import has left out. */
  UnsupportedFilesModal: ComponentLoader
  /** The settings, opened at `openTab`. */
  SettingsModal: ComponentLoader
  /** Brings in the pages of another application. */
  ImportModal: ComponentLoader
  /** Search and commands. */
  SearchModal: ComponentLoader
  /** Shows and edits one event. */
  EventModal: ComponentLoader
  /** Subscribes to a calendar by its address. */
  AddCalendarFromUrlModal: ComponentLoader
  /** Leads to where the system's calendars are allowed. */
  AppleCalendarPermissionsModal: ComponentLoader
  /** An image at its full size. */
  ImageModal: ComponentLoader
  /** Ties a page to an address or an issue. */
  EntityClipModal: ComponentLoader
  /** Asks before a link connects an account. */
  ConnectConsentModal: ComponentLoader
  /** All about the Jira issue `entity`. */
  JiraIssueModal: ComponentLoader
  /** Chooses the projects of the Jira account `integrationId`. */
  JiraIntegrationSettingsModal: ComponentLoader
  /** Publishes a page. */
  SharePageModal: ComponentLoader
  /** A message to the makers. */
  SupportModal: ComponentLoader
}

/** What features bring to the window's frame and to each other's screens. Filled and extended like the dialogs. */
export interface WindowPlaces {
  /** The column at the left. */
  sidebar: ComponentLoader
  /** What follows the pointer while an entry of the sidebar is dragged. */
  sidebarGhost: ComponentLoader
  /** The same for a page of a list. */
  pageListGhost: ComponentLoader
  /** The search field of the header. */
  quickSearch: ComponentLoader
  /** The picture of the type of the Jira issue `entityId`. */
  jiraIssueIcon: ComponentLoader
  /** The state of the Linear issue `entityId`. */
  linearIssueIcon: ComponentLoader
  /** The menu of the Jira issue `entityId`. */
  jiraIssueMenu: ComponentLoader
  /** The list of vaults behind the square in the header. */
  vaultSwitcher: ComponentLoader
  /** The menu of a view in the sidebar. */
  viewMenu: ComponentLoader
  /** The same for a project. */
  projectMenu: ComponentLoader
  /** The menu of a right-click on a page. */
  pageMenu: ComponentLoader
  /** What can be done with a tab, as a part of other menus: it must be there when they are placed. */
  tabMenu: Component
  /** The toast that tells what was done with a task. */
  taskNotification: ComponentLoader
  /** The dates behind the date of a task. */
  taskDatePicker: ComponentLoader
  /** The same for the date of a page. */
  pageDatePicker: ComponentLoader
  /** The pictures behind the icon of a page or folder. */
  emojiPicker: ComponentLoader
  /** The pages and issues that a page is linked with. */
  pageLinks: ComponentLoader
  /** Shows and changes the status of a page. */
  pageStatus: ComponentLoader
  /** What can be done with the selected text of a page, and with a table. */
  editorMenus: ComponentLoader
  /** An issue in a list of links; it gets the issue's `id`. */
  githubEntityLink: ComponentLoader
  jiraEntityLink: ComponentLoader
  linearEntityLink: ComponentLoader
  /** The issue that a page is about, in the page's row; it gets the `clip`. */
  urlClipPill: ComponentLoader
  githubClipPill: ComponentLoader
  jiraClipPill: ComponentLoader
  linearClipPill: ComponentLoader
  /** What a page is about, above its text; it gets the page's id as `entityId`. */
  urlClip: ComponentLoader
  githubClip: ComponentLoader
  jiraClip: ComponentLoader
  linearClip: ComponentLoader
  /** The menu of a tracker's entry in the sidebar. */
  githubAppMenu: ComponentLoader
  jiraAppMenu: ComponentLoader
  linearAppMenu: ComponentLoader
  /** The hover card of a mention; it gets the item's `id`. */
  githubPreview: ComponentLoader
  /** What is known about a page, beside its text. */
  pagePanel: ComponentLoader
}

export const namedModals = shallowReactive({} as NamedModals)
export const windowPlaces = shallowReactive({} as WindowPlaces)

export function contentOf(name: keyof WindowPlaces): Component | undefined {
  const loader = windowPlaces[name]
  return loader && resolveComponent(loader)
}

/** For names that come from a worker. */
export function isModalName(name: string): name is keyof NamedModals {
  return Object.hasOwn(namedModals, name)
}

/** Floating hints of the editor are drawn inside the element with this id. */
export const POPUP_HOST_ID = 'popup-host'
