import { ProgramError, runProgram } from '../runProgram'
import type { KeyRing } from '../secureStorage'

const entry = ['-a', 'velnor', '-s', 'velnor secure storage']
const noSuchEntry = 44

export const macKeyRing: KeyRing = {
  async read() {
    try {
      const key = await runProgram('security', ['find-generic-password', ...entry, '-w'])
      return Buffer.from(key.trim(), 'base64')
    } catch (error) {
      if (error instanceof ProgramError && error.code === noSuchEntry) return null
      throw error
    }
  },

  /** The key is given as input. Everyone can read the arguments of a program that runs. */
  async write(key) {
    const quoted = entry.map(part => `"${part}"`).join(' ')
    await runProgram('security', ['-i'], `add-generic-password ${quoted} -w "${key.toString('base64')}"\n`)
  },
}
