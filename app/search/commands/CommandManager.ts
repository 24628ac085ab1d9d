import type { AppServices } from '@/services'
import { SearchIndex, SearchOperation, ServiceKey, TabType } from '@/shared/constants'
import type { Keybind } from '@/shell/shortcuts/keybinds'
import { unavailableShortcuts } from '@/shell/shortcuts/unavailableShortcuts'

declare module '@/services' {
  interface AppServices {
    commandManager: CommandManager
  }
}

const settingsTitles = {
  myAccount: 'My Account',
  preferences: 'Preferences',
  keybinds: 'Keybinds',
  appearance: 'Appearance',
  overview: 'Overview',
  calendars: 'Calendars',
  notifications: 'Notifications',
  labels: 'Labels',
  templates: 'Templates',
  sidebar: 'Sidebar',
  github: 'Github',
  jira: 'Jira',
  assistant: 'Assistant',
}

/** Lets the search find the commands, My Day and the pages of the settings. */
export class CommandManager {
  constructor(private readonly services: AppServices) {}

  /** By alias, each with the keys that it has now. */
  getCommands(excluded: readonly string[] = []): Map<string, Keybind> {
    const keybinds = Object.entries(this.services.shortcutsManager.keybinds)
    return new Map(keybinds.filter(([alias, { searchable }]) => searchable && !excluded.includes(alias)))
  }

  /** Those that would do something where the user is now. */
  getAvailableCommands(): Map<string, Keybind> {
    const { shortcutsManager, utils } = this.services
    const { OPEN_DOCUMENT_SEARCH, PANEL_INFO, SHARE } = shortcutsManager.availableShortcuts
    const shown = utils.navigation.activeTab?.type
    const excluded: string[] = unavailableShortcuts(this.services)
    if (shown !== TabType.DOCUMENT) excluded.push(PANEL_INFO, SHARE)
    if (shown !== TabType.DOCUMENT && shown !== TabType.MY_DAY) excluded.push(OPEN_DOCUMENT_SEARCH)
    return this.getCommands(excluded)
  }

  indexCommands(): void {
    const commands = [...this.getCommands()].map(([id, { displayLabel, keybind }]) => ({
      id,
      title: displayLabel,
      keybind,
      vaultId: 'commands',
    }))
    this.index(SearchIndex.COMMANDS, commands, 'indexCommands')
    this.indexMyDay()
    this.indexSettings()
  }

  private indexMyDay(): void {
    const myDay = { id: TabType.MY_DAY, title: 'My Day', vaultId: 'commands' }
    this.index(SearchIndex.MY_DAY, [myDay], 'indexMyDay')
  }

  private indexSettings(): void {
    const pages = Object.entries(settingsTitles).map(([id, title]) => ({
      id,
      title,
      prefix: 'Settings > ',
      vaultId: 'settings',
    }))
    this.index(SearchIndex.SETTINGS, pages, 'indexSettings')
  }

  private index(index: SearchIndex, records: { id: string }[], caller: string): void {
    this.services.serviceRegistry.emit(ServiceKey.SEARCH, SearchOperation.INITIAL_INDEX, {
      index,
      entity: records.map(record => ({ ...record, entityType: index })),
      callerContext: `commands ${caller}`,
    })
  }
}
