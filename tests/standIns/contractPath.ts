import { join } from 'node:path'

/** The published contracts are not ours to keep: `VELNOR_CONTRACTS` names a folder that has them. */
export function contractPath(file: string): string | null {
  const folder = process.env.VELNOR_CONTRACTS
  if (!folder) console.warn(`VELNOR_CONTRACTS is not set: nothing is checked against ${file}`)
  return folder ? join(folder, file) : null
}
