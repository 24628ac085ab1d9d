import { homedir } from 'node:os'
import type { Pickers } from '../../DesktopShell'
import { NoPickerError } from '../../NoPickerError'
import { ProgramError, runProgram } from '../runProgram'

/** With a slash at the end the dialogs open the folder itself. */
const home = `${homedir()}/`

/** Most desktops have one of the two programs: zenity comes with GNOME and its relatives, kdialog with KDE. */
export const linuxPickers: Pickers = {
  openDirectory: async ({ title = 'Choose a folder' }) =>
    firstLine(
      await ask(
        ['--file-selection', '--directory', `--title=${title}`, `--filename=${home}`],
        ['--title', title, '--getexistingdirectory', home],
      ),
    ),

  openFiles: async ({ title = 'Choose files' }) =>
    lines(
      await ask(
        ['--file-selection', '--multiple', '--separator=\n', `--title=${title}`, `--filename=${home}`],
        ['--title', title, '--multiple', '--separate-output', '--getopenfilename', home],
      ),
    ),

  saveFile: async ({ fileName }) =>
    firstLine(
      await ask(
        ['--file-selection', '--save', '--confirm-overwrite', `--filename=${home}${fileName}`],
        ['--getsavefilename', `${home}${fileName}`],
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
    if (isMissing(error)) throw new NoPickerError('To choose files here, install the program zenity or kdialog')
    throw error
  }
}

/** The program also ends with this code when there is no display, but then it complains. */
const isCancelled = (error: unknown) =>
  error instanceof ProgramError && error.code === 1 && !error.output.includes('cannot open display')
const isMissing = (error: unknown) => error instanceof ProgramError && error.code === 'ENOENT'

const lines = (output: string | null) => output?.split('\n').filter(Boolean) ?? null
const firstLine = (output: string | null) => lines(output)?.[0] ?? null
