import type { HostBridge, SettingsAccess } from './HostBridge'
import type { HostConnection } from './HostConnection'
import type { HostEventTable } from './HostEventTable'
import { deleteNested, getNested, setNested } from './nestedValues'
import type { PageFacts } from './PageFacts'

export function createHostBridge(
  host: HostConnection,
  events: HostEventTable,
  { settings, architecture, config }: PageFacts,
): HostBridge {
  return {
    config,
    on: (event, callback) => events.on(event, callback),
    off: event => events.off(event),

    crypto: {
      encrypt: text => host.request('crypto:encrypt', text),
      decrypt: base64 => host.request('crypto:decrypt', base64),
    },

    store: createSettingsAccess(host, settings),

    maximize: () => host.send('window:maximize', undefined),
    minimize: () => host.send('window:minimize', undefined),
    close: () => host.send('window:close', undefined),
    focusState: () => host.request('window:focusState', undefined),
    isWindowMaximized: () => host.request('window:isMaximized', undefined),
    openDevTools: () => host.send('window:openDevTools', undefined),
    restart: () => host.send('application:restart', undefined),
    setTray: enabled => host.send('application:setTray', enabled),
    setQCShortcut: (previous, next) => host.send('application:setQCShortcut', { previous, next }),

    openExternal: address => host.request('system:openExternal', address),
    openSystemPreferences: pane => host.send('system:openPreferences', pane),
    showItemInFolder: path => host.send('system:showItemInFolder', path),
    openFile: path => host.request('system:openFile', path),
    selectDirectory: (options = {}) => host.request('system:selectDirectory', options),
    selectFiles: (options = {}) => host.request('system:selectFiles', options),
    answerPath: path => host.request('system:answerPath', path),
    createFolder: (path, folderName) => host.request('system:createFolder', { path, folderName }),
    saveAs: (data, filename) => host.request('system:saveAs', { data, filename }),
    keepDroppedFiles: files => host.request('system:keepDroppedFiles', files),

    tellLeaving: state => host.report('leave', state),

    openExternalLogin: address => host.request('login:open', address),
    closeExternalLogin: () => host.send('login:close', undefined),
    login: authData => host.send('login:login', authData),
    addIntegration: authString => host.send('login:addIntegration', authString),

    checkForUpdates: () => host.request('application:checkForUpdates', undefined),
    updateAndRestart: () => host.send('application:updateAndRestart', undefined),

    createBridge: () => createPortBridge(host),
    getOSArch: () => architecture,
  }
}

/** The page has its own copy of the settings, since `get` has to answer at once. */
export function createSettingsAccess(host: HostConnection, settings: PageFacts['settings']): SettingsAccess {
  return {
    get: key => asStored(getNested(settings, key)),
    set: (key, value) => {
      setNested(settings, key, asStored(value))
      host.send('store:set', { key, value })
    },
    delete: key => {
      deleteNested(settings, key)
      host.send('store:delete', key)
    },
  }
}

/** As the value will come back from the settings file; the caller may go on changing its own. */
function asStored(value: unknown): unknown {
  return value === undefined ? undefined : (JSON.parse(JSON.stringify(value)) as unknown)
}

/** What the page sends to the posted port is the name under which the ports sent with it go to the host. */
function createPortBridge(host: HostConnection): void {
  const { port1, port2 } = new MessageChannel()
  port1.onmessage = ({ data, ports: [port] }: MessageEvent<unknown>) => {
    if (typeof data === 'string' && port) host.handOver(data, port)
  }
  window.postMessage('bridge-port', location.origin, [port2])
}
