import { ProgramError, runProgram } from '../runProgram'
import type { KeyRing } from '../secureStorage'

const attributes = ['application', 'velnor', 'purpose', 'secure-storage']

export const linuxKeyRing: KeyRing = {
  async read() {
    try {
      return Buffer.from((await runProgram('secret-tool', ['lookup', ...attributes])).trim(), 'base64')
    } catch (error) {
      // The program fails without a word when there is no such entry, and also when the person has not unlocked the key
      // ring. Only in the first case may a new key be made, since it would replace the locked one.
      const isSilent = error instanceof ProgramError && error.code === 1 && !error.output.trim()
      if (isSilent && !(await runProgram('secret-tool', ['search', ...attributes])).trim()) return null
      throw error
    }
  },

  async write(key) {
    await runProgram('secret-tool', ['store', '--label=velnor', ...attributes], key.toString('base64'))
  },
}
