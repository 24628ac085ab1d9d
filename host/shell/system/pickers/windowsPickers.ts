import type { Pickers } from '../../DesktopShell'
import { runPowerShell } from '../runProgram'

export const windowsPickers: Pickers = {
  openDirectory: async ({ title = 'Choose a folder' }) =>
    first(await ask('FolderBrowserDialog', '$dialog.Description = $in.title', 'SelectedPath', { title })),

  openFiles: ({ title = 'Choose files' }) =>
    ask('OpenFileDialog', '$dialog.Title = $in.title; $dialog.Multiselect = $true', 'FileNames', { title }),

  saveFile: async ({ fileName }) =>
    first(await ask('SaveFileDialog', '$dialog.FileName = $in.fileName', 'FileName', { fileName })),

  async confirm({ message, detail = '' }) {
    const answer = await runPowerShell(
      `${loadForms} [System.Windows.Forms.MessageBox]::Show($in.text, 'velnor', 'OKCancel', 'Question')`,
      { text: `${message}\n\n${detail}` },
    )
    return answer.trim() === 'OK'
  },
}

const loadForms = 'Add-Type -AssemblyName System.Windows.Forms;'

/** The chosen paths; null when the person cancelled. */
async function ask(dialog: string, settings: string, result: string, input: unknown): Promise<string[] | null> {
  const owner = '$owner = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true };'
  const answer = await runPowerShell(
    `${loadForms} ${owner} $dialog = New-Object System.Windows.Forms.${dialog}; ${settings};
    if ($dialog.ShowDialog($owner) -eq 'OK') { $dialog.${result} }`,
    input,
  )
  const paths = answer.split(/\r?\n/).filter(Boolean)
  return paths.length > 0 ? paths : null
}

const first = (paths: string[] | null) => paths?.[0] ?? null
