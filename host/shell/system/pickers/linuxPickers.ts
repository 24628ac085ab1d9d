import type { Pickers } from '../../DesktopShell'
import { ProgramError, runProgram } from '../runProgram'

/** Each desktop has one of the two programs: zenity comes with GNOME and its relatives, kdialog with KDE. */
export const linuxPickers: Pickers = {
  openDirectory: async ({ title = 'Choose a folder' }) =>
    firstLine(
      await ask(
        ['--file-selection', '--directory', `--title=${title}`],
        ['--title', title, '--getexistingdirectory', '.'],
      ),
    ),

  openFiles: async ({ title = 'Choose files' }) =>
    lines(
      await ask(
        ['--file-selection', '--multiple', '--separator=\n', `--title=${title}`],
        ['--title', title, '--multiple', '--separate-output', '--getopenfilename', '.'],
      ),
    ),

  saveFile: async ({ fileName }) =>
    firstLine(
      await ask(
        ['--file-selection', '--save', '--confirm-overwrite', `--filename=${fileName}`],
        ['--getsavefilename', fileName],
      ),
    ),

  confirm: async ({ message, detail = '', accept }) =>
    (await ask(
      ['--question', '--no-markup', `--text=${message}\n\n${detail}`, `--ok-label=${accept}`],
      ['--yesno', `${message}\n\n${detail}`, '--yes-label', accept, '--no-label', 'Cancel'],
    )) !== null,
}

/** What the program printed; null when the person cancelled. */
async function ask(zenity: string[], kdialog: string[]): Promise<string | null> {
  try {
    return await runProgram('zenity', zenity)
  } catch (error) {
    if (isCancelled(error)) return null
    if (!isMissing(error)) throw error
  }
  try {
    return await runProgram('kdialog', kdialog)
  } catch (error) {
    if (isCancelled(error)) return null
    if (isMissing(error)) throw new Error('To choose files here, install the program zenity or kdialog')
    throw error
  }
}

const isCancelled = (error: unknown) => error instanceof ProgramError && error.code === 1
const isMissing = (error: unknown) => error instanceof ProgramError && error.code === 'ENOENT'

const lines = (output: string | null) => output?.split('\n').filter(Boolean) ?? null
const firstLine = (output: string | null) => lines(output)?.[0] ?? null
