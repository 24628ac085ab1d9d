import { writeFile } from 'node:fs/promises'
import type { Host } from '../Host'
import { scopedLogger } from '../log/scopedLogger'
import { registerDroppedFiles } from '../requests/droppedFiles'
import type { FileLayer } from './FileLayer'

const log = scopedLogger('FileWriterBase')

/** What the person picks or drops may be read from then on; every other place stays closed to the pages. */
export function registerPickers(host: Host, layer: FileLayer): void {
  const { requests, shell } = host
  const { pickers } = shell

  requests.register('system:selectDirectory', async ({ canCreate, openFile, buttonLabel }) => {
    const path = openFile
      ? (await pickers.openFiles({ buttonLabel }))?.[0]
      : await pickers.openDirectory({ canCreate, buttonLabel })
    if (!path) return null
    layer.allowReading(path)
    return path
  })
  registerDroppedFiles(host, path => layer.allowReading(path))

  requests.register('system:saveAs', async ({ data, filename }) => {
    const path = await pickers.saveFile({ fileName: filename })
    if (!path) return false
    try {
      await writeFile(path, Buffer.from(data, 'base64'))
      return true
    } catch (error) {
      log.error('Save as', error)
      return false
    }
  })
}
