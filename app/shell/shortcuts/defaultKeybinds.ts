import { availableShortcuts as aliases, type ShortcutAlias } from './availableShortcuts'
import type { Keybind, KeybindCategory } from './keybinds'

/** Opens the small capture window from anywhere on the desktop: the host binds it, no screen does. */
export const QUICK_CAPTURE_ALIAS = 'system:quick capture'

type Alias = ShortcutAlias | typeof QUICK_CAPTURE_ALIAS

interface KeybindGroup {
  namespace: string | string[]
  category: KeybindCategory
  /** Keys that every list uses, or that the editor binds by itself, can't be changed. */
  isFixed?: boolean
  isSearchable?: boolean
  keys: Partial<Record<Alias, string | string[]>>
}

const review = 'review-panel'
const view = 'view&editor-inactive'
const linear = 'linear&editor-inactive'
const jira = 'jira&editor-inactive'

const groups: KeybindGroup[] = [
  {
    namespace: 'always-active',
    category: 'system-shortcuts',
    keys: { [QUICK_CAPTURE_ALIAS]: 'meta+shift+space' },
  },
  {
    namespace: 'always-active',
    category: 'navigation',
    isSearchable: true,
    keys: { [aliases.OPEN_SETTINGS]: 'meta+,' },
  },
  {
    namespace: 'header',
    category: 'navigation',
    isSearchable: true,
    keys: { [aliases.OPEN_FULL_SEARCH]: 'meta+shift+f', [aliases.OPEN_XRAY]: 'meta+j' },
  },
  {
    namespace: 'header',
    category: 'navigation',
    keys: {
      [aliases.OPEN_SEARCH]: 'meta+k',
      [aliases.BACK]: ['meta+[', 'mousebutton4'],
      [aliases.FORWARD]: ['meta+]', 'mousebutton5'],
      [aliases.TABS_NEW]: 'meta+t',
    },
  },
  {
    namespace: 'header',
    category: 'core',
    isSearchable: true,
    keys: {
      [aliases.OPEN_DOCUMENT_SEARCH]: 'meta+f',
      [aliases.PANEL_INFO]: 'meta+shift+p',
      [aliases.SHARE]: 'meta+shift+l',
    },
  },
  {
    namespace: 'sidebar',
    category: 'navigation',
    isSearchable: true,
    keys: { [aliases.TOGGLE_SIDEBAR]: 'meta+\\' },
  },
  {
    namespace: 'sidebar',
    category: 'create',
    isSearchable: true,
    keys: { [aliases.NEW_DOCUMENT]: 'meta+n' },
  },
  {
    namespace: 'overview',
    category: 'calendar',
    keys: {
      [aliases.MY_DAY_NEXT_DAY]: 'meta+shift+.',
      [aliases.MY_DAY_PREVIOUS_DAY]: 'meta+shift+,',
      [aliases.MY_DAY_TODAY]: 'meta+shift+d',
      [aliases.PANEL_TIMELINE]: 'meta+shift+m',
    },
  },
  { namespace: 'overview', category: 'tasks', keys: { [aliases.REVIEW_PANEL_TOGGLE]: 'meta+shift+o' } },
  {
    namespace: review,
    category: 'tasks',
    keys: {
      [aliases.TASKS_TODAY]: 't',
      [aliases.TASKS_TOMORROW]: 'm',
      [aliases.TASKS_START_OF_NEXT_WEEK]: 'w',
      [aliases.TASKS_DELETE]: 'backspace',
      [aliases.TASKS_ACTIONS_DETAIL]: 'enter',
      [aliases.PAGE_CLEAR_DATE]: 'x',
    },
  },
  {
    namespace: [review, view],
    category: 'tasks',
    keys: { [aliases.TASKS_COMPLETE]: 'space', [aliases.TASKS_ACTIONS_NAVIGATE]: 'o' },
  },
  {
    namespace: review,
    category: 'tasks',
    isFixed: true,
    keys: { [aliases.REVIEW_PANEL_UP]: 'arrowup', [aliases.REVIEW_PANEL_DOWN]: 'arrowdown' },
  },
  {
    namespace: view,
    category: 'navigation',
    isFixed: true,
    keys: {
      [aliases.BLUR]: 'esc',
      [aliases.VIEW_UP]: 'arrowup',
      [aliases.VIEW_DOWN]: 'arrowdown',
      [aliases.VIEW_GROUP_UP]: 'shift+arrowup',
      [aliases.VIEW_GROUP_DOWN]: 'shift+arrowdown',
      [aliases.VIEW_PAGE_OPEN]: 'enter',
      // Lists have no preview yet, so this action has no keys.
      [aliases.VIEW_PAGE_DETAIL]: '',
    },
  },
  {
    namespace: view,
    category: 'create',
    keys: {
      [aliases.VIEW_COLLAPSE_SECTION]: 'c',
      [aliases.VIEW_ARCHIVE_PAGE]: 'e',
      [aliases.VIEW_DELETE_PAGE]: 'backspace',
      [aliases.VIEW_STATUS]: 's',
    },
  },
  {
    namespace: 'modal',
    category: 'navigation',
    isFixed: true,
    keys: {
      [aliases.SEARCH_CLOSE]: 'esc',
      [aliases.SEARCH_CYCLE_TAB]: 'tab',
      [aliases.SEARCH_NEXT]: 'arrowdown',
      [aliases.SEARCH_PREVIOUS]: 'arrowup',
      [aliases.SEARCH_OPEN_RESULT]: 'enter',
      [aliases.SEARCH_OPEN_RESULT_NEW_TAB]: 'meta+enter',
    },
  },
  {
    namespace: linear,
    category: 'create',
    isFixed: true,
    keys: {
      [aliases.LINEAR_UP]: 'arrowup',
      [aliases.LINEAR_DOWN]: 'arrowdown',
      [aliases.LINEAR_OPEN]: 'enter',
      [aliases.LINEAR_STATE]: 's',
      [aliases.LINEAR_ASSIGNEE]: 'a',
      [aliases.LINEAR_PRIORITY]: 'p',
      [aliases.LINEAR_LABELS]: 'l',
      [aliases.LINEAR_PROJECT]: 'shift+p',
    },
  },
  {
    namespace: jira,
    category: 'create',
    isFixed: true,
    keys: {
      [aliases.JIRA_UP]: 'arrowup',
      [aliases.JIRA_DOWN]: 'arrowdown',
      [aliases.JIRA_GROUP_UP]: 'shift+arrowup',
      [aliases.JIRA_GROUP_DOWN]: 'shift+arrowdown',
      [aliases.JIRA_DETAIL]: ['enter', 'space'],
      [aliases.JIRA_PAGE]: 'shift+enter',
      [aliases.JIRA_SEARCH]: 'f',
      [aliases.JIRA_STATUS]: 's',
      [aliases.JIRA_PRIORITY]: 'p',
      [aliases.JIRA_LABELS]: 'l',
      [aliases.JIRA_ASSIGNEE]: 'a',
    },
  },
  {
    namespace: 'always-active',
    category: 'core',
    isFixed: true,
    keys: { [aliases.CONVERT_TO_TASK]: 'alt+t', [aliases.CONVERT_TO_DOCUMENT]: 'alt+d' },
  },
]

/** The built-in keys. Two actions share keys only where they are never on screen together. */
export const defaultKeybinds: Readonly<Record<string, Keybind>> = Object.fromEntries(
  groups.flatMap(({ keys, isFixed = false, isSearchable = false, namespace, category }) =>
    Object.entries(keys).map(([alias, keybind]): [string, Keybind] => [
      alias,
      { keybind, namespace, category, configurable: !isFixed, searchable: isSearchable, displayLabel: labelOf(alias) },
    ]),
  ),
)

/** The words that name the action. */
export function phraseOf(alias: string): string {
  return alias.slice(alias.lastIndexOf(':') + 1).trim()
}

function labelOf(alias: string): string {
  const phrase = phraseOf(alias)
  return phrase.charAt(0).toUpperCase() + phrase.slice(1)
}
