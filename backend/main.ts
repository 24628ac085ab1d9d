export { readSettings } from './settings'
export { startBackend } from './startBackend'
