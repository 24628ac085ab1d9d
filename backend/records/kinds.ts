/** The kinds of a vault's records: by the name under which the loader is asked, the word in their routes. */
export const vaultKinds = {
  document: 'documents',
  task: 'tasks',
  project: 'projects',
  tasklist: 'tasklists',
  integration: 'integrations',
  view: 'views',
  event: 'events',
  image: 'images',
  version: 'versions',
} as const

export const accountKinds = ['vaults', 'app-settings', 'recovery-keys'] as const

export type Kind = (typeof vaultKinds)[keyof typeof vaultKinds] | (typeof accountKinds)[number] | 'user'
