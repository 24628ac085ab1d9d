import { homedir } from 'node:os'
import { join } from 'node:path'

/** Where the system wants an application to keep what belongs to one user. */
export function profileFolder(environment: Record<string, string | undefined>, system = process.platform): string {
  if (system === 'darwin') return join(homedir(), 'Library/Application Support/velnor')
  if (system === 'win32') return join(environment['APPDATA'] ?? homedir(), 'velnor')
  return join(environment['XDG_CONFIG_HOME'] || join(homedir(), '.config'), 'velnor')
}
