export { readSettings } from './settings'
export { startBackend } from './startBackend'
export { DataFolderError } from './storage/DataFolderError'
