import type { Pickers } from '../../DesktopShell'
import { ProgramError, runProgram } from '../runProgram'

export const macPickers: Pickers = {
  openDirectory: async ({ title = 'Choose a folder' }) =>
    withoutEnd(await ask('POSIX path of (choose folder with prompt (item 1 of argv))', title)),

  openFiles: async ({ title = 'Choose files' }) => {
    const script = `
      set paths to ""
      repeat with one in (choose file with prompt (item 1 of argv) with multiple selections allowed)
        set paths to paths & POSIX path of one & linefeed
      end repeat
      paths`
    return (await ask(script, title))?.split('\n').filter(Boolean) ?? null
  },

  saveFile: ({ fileName }) => ask('POSIX path of (choose file name default name (item 1 of argv))', fileName),

  confirm: async ({ message, detail = '', accept }) => {
    const script = `
      display alert (item 1 of argv) message (item 2 of argv) ¬
        buttons {"Cancel", item 3 of argv} cancel button 1 default button 2`
    return (await ask(script, message, detail, accept)) !== null
  },
}

async function ask(script: string, ...argv: string[]): Promise<string | null> {
  try {
    const answer = await runProgram('osascript', ['-e', `on run argv\n${script}\nend run`, ...argv])
    return answer.replace(/\n$/, '')
  } catch (error) {
    // The number of "User canceled" in every language.
    if (error instanceof ProgramError && error.output.includes('-128')) return null
    throw error
  }
}

/** Folders come with a slash at the end. */
const withoutEnd = (path: string | null) => path?.replace(/(.)\/$/, '$1') ?? null
