import type { ComponentLoader } from '@/ui/shownComponent'

export interface SettingsTabEntry {
  section: 'General' | 'Vault'
  label: string
  body?: ComponentLoader
  /** Listed only while a cloud vault is open. Whoever is led there from elsewhere is told so. */
  needsCloudVault?: boolean
  /** The phone shows no body for it. */
  needsLargeScreen?: boolean
}

const tabs = {
  myAccount: {
    section: 'General',
    label: 'My Account',
    body: () => import('./account/AccountSettings.vue'),
  },
  preferences: {
    section: 'General',
    label: 'Preferences',
    body: () => import('./preferences/Preferences.vue'),
  },
  keybinds: {
    section: 'General',
    label: 'Keybinds',
    body: () => import('./keybinds/Keybinds.vue'),
    needsLargeScreen: true,
  },
  appearance: {
    section: 'General',
    label: 'Appearance',
    body: () => import('./appearance/Appearance.vue'),
    needsLargeScreen: true,
  },
  overview: {
    section: 'Vault',
    label: 'Overview',
    body: () => import('./vaults/VaultOverviewSettings.vue'),
  },
  calendars: {
    section: 'Vault',
    label: 'Calendars',
    body: () => import('@/calendar/sources/VaultCalendarSettings.vue'),
  },
  notifications: {
    section: 'Vault',
    label: 'Notifications',
    body: () => import('./notifications/VaultNotificationsSettings.vue'),
  },
  labels: {
    section: 'Vault',
    label: 'Labels',
    body: () => import('./labels/LabelsSettings.vue'),
  },
  templates: {
    section: 'Vault',
    label: 'Templates',
    body: () => import('./templates/TemplatesSettings.vue'),
  },
  assistant: {
    section: 'Vault',
    label: 'Assistant',
    body: () => import('./assistant/AssistantSettings.vue'),
    needsCloudVault: true,
  },
  'jira-integration': {
    section: 'Vault',
    label: 'Jira',
    body: () => import('@/integrations/jira/account/JiraIntegrationSettings.vue'),
    needsCloudVault: true,
  },
  'linear-integration': {
    section: 'Vault',
    label: 'Linear',
    body: () => import('@/integrations/linear/account/LinearIntegrationSettings.vue'),
    needsCloudVault: true,
  },
  'github-integration': {
    section: 'Vault',
    label: 'GitHub',
    body: () => import('@/integrations/github/account/GitHubIntegrationSettings.vue'),
    needsCloudVault: true,
  },
  sidebar: {
    section: 'Vault',
    label: 'Sidebar',
    body: () => import('./sidebar/SidebarSettings.vue'),
  },
} satisfies Record<string, SettingsTabEntry>

export type SettingsTab = keyof typeof tabs

/** In the order of the list. Keys also come from addresses, so any text may be asked for. */
export const settingsTabs: ReadonlyMap<string, SettingsTabEntry> = new Map(Object.entries(tabs))
