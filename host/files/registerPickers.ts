import { writeFile } from 'node:fs/promises'
import { resolve } from 'node:path'
import { safeFileName } from '@/shared/vaultFolder'
import type { Host } from '../Host'
import { registerDroppedFiles } from '../requests/droppedFiles'
import { NoPickerError } from '../shell/NoPickerError'
import type { FileLayer } from './FileLayer'
import { TypedPaths } from './TypedPaths'

/** What the person picks or drops may be read from then on; every other place stays closed to the pages. */
export function registerPickers(host: Host, layer: FileLayer): void {
  const { requests, shell } = host
  const { pickers } = shell
  const typed = new TypedPaths(question => host.appWindows.main?.send('system:askPath', question))
  requests.register('system:answerPath', path => typed.answer(path))

  function orTyped(picked: Promise<string | null | undefined>, question: Parameters<TypedPaths['ask']>[0]) {
    return picked.catch((error: unknown) => {
      if (error instanceof NoPickerError) return typed.ask(question)
      throw error
    })
  }

  async function pickFiles(buttonLabel?: string): Promise<string[]> {
    const paths = await pickers.openFiles({ buttonLabel }).catch(async (error: unknown) => {
      if (!(error instanceof NoPickerError)) throw error
      return [await typed.ask({ kind: 'file', buttonLabel })]
    })
    return (paths ?? []).filter(path => path !== null).map(allow)
  }

  function allow(path: string): string {
    layer.allowReading(path)
    // With a separator behind it, the folder of a vault would give each of its pages two paths.
    return resolve(path)
  }

  requests.register('system:selectFiles', ({ buttonLabel }) => pickFiles(buttonLabel))
  requests.register('system:selectDirectory', async ({ canCreate, openFile, buttonLabel }) => {
    if (openFile) return (await pickFiles(buttonLabel))[0] ?? null
    const kind = canCreate ? 'new folder' : 'folder'
    const path = await orTyped(pickers.openDirectory({ canCreate, buttonLabel }), { kind, buttonLabel })
    return path ? allow(path) : null
  })
  registerDroppedFiles(host, path => layer.allowReading(path))

  requests.register('system:saveAs', async ({ data, filename }) => {
    const fileName = safeFileName(filename, 'Untitled')
    const path = await orTyped(pickers.saveFile({ fileName }), {
      kind: 'new file',
      fileName,
      buttonLabel: 'Save',
    })
    if (!path) return false
    // A failure is thrown: `false` means that the person changed their mind.
    await writeFile(path, Buffer.from(data, 'base64'))
    return true
  })
}
