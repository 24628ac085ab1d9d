/**
 * Everything that can be bound to keys. Settings and tooltips name an action by the words after the last ":".
 * The texts are stored with the user's own keybinds, so a rename here loses them.
 */
export const availableShortcuts = {
  OPEN_SETTINGS: 'app:open settings',
  OPEN_SEARCH: 'app:quick search',
  OPEN_FULL_SEARCH: 'app:search everything',
  OPEN_XRAY: 'app:ask the assistant',
  OPEN_DOCUMENT_SEARCH: 'page:find in page',
  PANEL_INFO: 'page:toggle page panel',
  SHARE: 'page:share page',

  BACK: 'header:go back',
  FORWARD: 'header:go forward',
  TABS_NEW: 'header:new tab',
  TOGGLE_SIDEBAR: 'sidebar:toggle sidebar',
  NEW_DOCUMENT: 'sidebar:new page',

  MY_DAY_NEXT_DAY: 'my day:next day',
  MY_DAY_PREVIOUS_DAY: 'my day:previous day',
  MY_DAY_TODAY: 'my day:go to today',
  PANEL_TIMELINE: 'my day:toggle timeline',
  REVIEW_PANEL_TOGGLE: 'my day:review overdue tasks',

  REVIEW_PANEL_UP: 'review:previous entry',
  REVIEW_PANEL_DOWN: 'review:next entry',
  TASKS_TODAY: 'tasks:move to today',
  TASKS_TOMORROW: 'tasks:move to tomorrow',
  TASKS_START_OF_NEXT_WEEK: 'tasks:move to next week',
  TASKS_DELETE: 'tasks:delete task',
  TASKS_COMPLETE: 'tasks:complete task',
  TASKS_ACTIONS_DETAIL: 'tasks:show details',
  TASKS_ACTIONS_NAVIGATE: 'tasks:show in page',
  PAGE_CLEAR_DATE: 'tasks:clear date of page',

  BLUR: 'view:clear selection',
  VIEW_UP: 'view:previous row',
  VIEW_DOWN: 'view:next row',
  VIEW_GROUP_UP: 'view:previous section',
  VIEW_GROUP_DOWN: 'view:next section',
  VIEW_COLLAPSE_SECTION: 'view:collapse section',
  VIEW_PAGE_OPEN: 'view:open page',
  VIEW_PAGE_DETAIL: 'view:preview page',
  VIEW_ARCHIVE_PAGE: 'view:archive page',
  VIEW_DELETE_PAGE: 'view:delete page',
  VIEW_STATUS: 'view:change status',

  SEARCH_CLOSE: 'search:close search',
  SEARCH_CYCLE_TAB: 'search:switch search mode',
  SEARCH_NEXT: 'search:next result',
  SEARCH_PREVIOUS: 'search:previous result',
  SEARCH_OPEN_RESULT: 'search:open result',
  SEARCH_OPEN_RESULT_NEW_TAB: 'search:open result in new tab',

  LINEAR_UP: 'linear:previous issue',
  LINEAR_DOWN: 'linear:next issue',
  LINEAR_OPEN: 'linear:open issue',
  LINEAR_STATE: 'linear:change state',
  LINEAR_ASSIGNEE: 'linear:change assignee',
  LINEAR_PRIORITY: 'linear:change priority',
  LINEAR_LABELS: 'linear:change labels',
  LINEAR_PROJECT: 'linear:change project',

  JIRA_UP: 'jira:previous issue',
  JIRA_DOWN: 'jira:next issue',
  JIRA_GROUP_UP: 'jira:previous section',
  JIRA_GROUP_DOWN: 'jira:next section',
  JIRA_DETAIL: 'jira:show issue',
  JIRA_PAGE: 'jira:open page of issue',
  JIRA_SEARCH: 'jira:search issues',
  JIRA_STATUS: 'jira:change status',
  JIRA_PRIORITY: 'jira:change priority',
  JIRA_LABELS: 'jira:change labels',
  JIRA_ASSIGNEE: 'jira:change assignee',

  CONVERT_TO_TASK: 'editor:convert to task',
  CONVERT_TO_DOCUMENT: 'editor:convert to page',
} as const

export type ShortcutAlias = (typeof availableShortcuts)[keyof typeof availableShortcuts]
