/** The window's event that asks the tree to rename an entry, by id: a folder that was just made has no name. */
export const RENAME_ENTRY = 'sidebar:rename'
