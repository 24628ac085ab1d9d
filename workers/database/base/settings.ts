import type { ChangeSource, SaveOptions } from '@/shared/records'

export type SaveSettings = SaveOptions & Required<Omit<SaveOptions, 'clientId'>>

/** Marks what is saved because it came from the cloud. In the log of changes, its source is a number. */
export const FROM_CLOUD = 'sync'

const saveDefaults = {
  writeToDevice: true,
  postprocess: true,
  updatedAt: true,
  encrypt: true,
  keepStatus: false,
  areNew: false,
}

/** A missing option takes its default; what a caller adds of its own is passed on to the hooks. */
export function completeSettings(options: SaveOptions = {}): SaveSettings {
  const given = Object.fromEntries(Object.entries(options).filter(([, value]) => value !== undefined))
  return { ...saveDefaults, ...given }
}

/** A write that must not reach the vault folder gets the source "device", like what was read from there. */
export function saveSource({ writeToDevice, clientId }: SaveOptions, ownId: string): ChangeSource {
  return writeToDevice ? (clientId ?? ownId) : 'device'
}

export function deletionSource({ writeToDevice, clientId }: SaveOptions, ownId: string): ChangeSource {
  return clientId ?? (writeToDevice ? ownId : 'device')
}

export function bulkDeletionSource({ writeToDevice }: SaveOptions, ownId: string): ChangeSource {
  return writeToDevice ? ownId : 'device'
}
