import type { AppServices } from '@/services'
import type { RecoveryFile } from '@/shared/encryption/UserKeySet'

/** Whatever is larger is something else, and need not be read. */
const LARGEST_FILE = 100_000

/** False when the file was not handed over. */
export function createRecoveryJSON({ utils }: AppServices, { id, recoveryKey }: RecoveryFile): Promise<boolean> {
  return utils.fileSystem.saveAs(JSON.stringify({ id, recoveryKey }, null, 2), 'velnor-recovery-key.json')
}

/** Null for a file that is not JSON. */
export async function parseFileToRecoveryJSON(file: File): Promise<unknown> {
  try {
    return file.size > LARGEST_FILE ? null : JSON.parse(await file.text())
  } catch {
    return null
  }
}

export function validateRecoveryJSON(parsed: unknown): parsed is RecoveryFile {
  const { id, recoveryKey } = (parsed ?? {}) as Partial<Record<keyof RecoveryFile, unknown>>
  return [id, recoveryKey].every(text => typeof text === 'string' && text !== '')
}
