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

/** Their pages are read, but they are no folders of the user's. */
const ownFolders = [MY_DAY_FOLDER, TRASH_FOLDER]

/** Left out with all that lies in them, wherever they are: other programs keep their things there, and we our events. */
const closedNames = [
  EVENTS_FOLDER,
  TASKS_FOLDER,
  '.git',
  '.github',
  '.gitignore',
  '.gitattributes',
  '.obsidian',
  '.obsidian-git',
  '.obsidian-git-data',
  '.vscode',
  '.idea',
  '.DS_Store',
  '__MACOSX',
]

/** The trash of a disk lies on the disk, and so in a vault that is the whole disk. */
const systemFolder = /^(\.Trashes|\.Trash-\d+|\$RECYCLE\.BIN|System Volume Information)$/

/** Nothing below such a name is listed, watched or imported. */
export function isClosedName(name: string): boolean {
  return closedNames.includes(name) || systemFolder.test(name)
}

/** Whether a folder of this name is shown as one. */
export function isShownFolder(name: string): boolean {
  return !isClosedName(name) && !ownFolders.includes(name)
}

const meaningfulNames = [...ownFolders, ...closedNames].map(name => name.toLowerCase())

/** A folder of the user's may not have such a name: it would be passed over when the vault is listed. */
export function isMeaningfulFolderName(name: string): boolean {
  return meaningfulNames.includes(name.toLowerCase())
}
