/** Directly under the vault folder: the daily pages, named by their day. */
export const MY_DAY_FOLDER = 'My Day'
/** Directly under the vault folder: the archived pages. What is deleted goes to the system's own trash. */
export const TRASH_FOLDER = '.trash'

/** Whoever moves a whole folder to the archive archives what lies in it. */
export function isInArchive(path: string): boolean {
  return path.split(/[\\/]/).slice(0, -1).includes(TRASH_FOLDER)
}

/** Directly under the vault folder: events of the built-in calendar, written and never read back. */
export const EVENTS_FOLDER = '.events'
export const TASKS_FOLDER = '.tasks'
/** Holds a folder's properties as front matter without a body. */
export const FOLDER_CONFIG_FILE = '.velnor.yaml'

const meaningfulNames = [
  MY_DAY_FOLDER,
  TRASH_FOLDER,
  EVENTS_FOLDER,
  TASKS_FOLDER,
  '.git',
  '.github',
  '.obsidian',
  '.obsidian-git',
  '.obsidian-git-data',
  '.vscode',
  '.idea',
  '__macosx',
].map(name => name.toLowerCase())

/** A folder of the user's may not have such a name: it would be passed over when the vault is listed. */
export function isMeaningfulFolderName(name: string): boolean {
  return meaningfulNames.includes(name.toLowerCase())
}
