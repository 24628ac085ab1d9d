import { join } from 'node:path'
import { createTurns } from '@/shared/timing/createTurns'
import type { VaultFileRequest, VaultFolderOperation } from '@/shared/vaultFolder'
import type { Host } from '../Host'
import { scopedLogger } from '../log/scopedLogger'
import type { HostPort } from '../requests/RequestTable'
import { ValueFiles } from '../settings/ValueFiles'
import { FileLayer } from './FileLayer'
import { isTemporary } from './isTemporary'
import { logFailures } from './logFailures'
import { openFile } from './openFile'
import { registerPickers } from './registerPickers'

const log = scopedLogger('FileWriterBase')

/** Lets the pages of the application reach the vault folders. */
export function installFileLayer(host: Host): FileLayer {
  const { requests, shell, store, appWindows } = host
  const layer = new FileLayer({
    store,
    lists: new ValueFiles(join(host.profile, 'vaults')),
    moveToTrash: paths => shell.trash(paths),
    sendWatchBatch: batch => appWindows.main?.send('file-watcher-batch', batch),
    logError: error => log.error('watch', error),
  })
  for (const channel of Object.keys(layer.handlers) as VaultFolderOperation[]) {
    const handle = layer.handlers[channel] as (payload: unknown) => unknown
    requests.register(channel, (async (payload: unknown) => {
      const answer = await handle(payload)
      logFailures(log, channel, answer)
      return answer
    }) as never)
  }
  requests.register('system:createFolder', ({ path, folderName }) => layer.directory.createFolder(path, folderName))
  requests.register('system:openFile', path => openFile(path, layer, shell))
  shell.serveImages((path, isPasted) => (isPasted ? isTemporary(path) : layer.isInVault(path)))
  registerPickers(host, layer)
  requests.registerPort('importer-loader-port', port => serveImporter(port, layer))
  host.beforeQuit(() => layer.close())
  return layer
}

/** Lists of files to read, answered in the order in which they come, until the text "done". */
function serveImporter(port: HostPort, layer: FileLayer): void {
  const answerInTurn = createTurns()
  port.onMessage(message => {
    if (message === 'done') return port.close()
    const answers = layer.readBatch(message as VaultFileRequest[])
    void answerInTurn(async () => port.post(await answers))
  })
  port.onClose(() => port.close())
}
