import type { SaveOptions } from '@/shared/records'

/** For records that mirror files: they are in the folder already, and nothing is written back. */
export const fromDevice: SaveOptions = { writeToDevice: false, updatedAt: false, clientId: 'device' }

/** For new records of files that are copied into the vault. */
export const fromImporter: SaveOptions = { writeToDevice: true, updatedAt: false, clientId: 'importer' }
