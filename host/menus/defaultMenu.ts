import type { Host } from '../Host'
import type { ApplicationMenu, Menu } from '../shell/DesktopShell'
import { menuActions } from './menuActions'

const standard = (...labels: string[]): Menu => labels.map(label => ({ label }))
const separator = null

export function defaultMenu(host: Host): ApplicationMenu {
  const { isMac } = host.platform
  const { newPage, settings, quit } = menuActions(host)

  async function hideFocused(): Promise<void> {
    const { main, loginWindow } = host.appWindows
    for (const window of [main, loginWindow]) if (await window?.isFocused()) await window?.hide()
  }

  const velnor: Menu = [
    { label: 'Settings', keys: 'meta+,', isKeybind: true, click: () => settings() },
    separator,
    ...standard('Hide', 'Hide Others', 'Show All'),
    separator,
    { label: 'Quit', keys: 'meta+q', click: quit },
  ]
  const editing = isMac
    ? standard('Paste and Match Style', 'Delete', 'Select All')
    : [...standard('Delete'), separator, ...standard('Select All')]
  const windows: Menu = [
    { label: 'Close', keys: 'meta+w', click: () => void hideFocused() },
    separator,
    ...standard('Bring All to Front'),
  ]

  return {
    ...(isMac && { velnor }),
    File: [{ label: 'New Page', keys: 'meta+n', isKeybind: true, click: newPage }],
    Edit: [...standard('Undo', 'Redo'), separator, ...standard('Cut', 'Copy', 'Paste'), ...editing],
    View: [
      ...standard('Reload', 'Toggle Developer Tools'),
      separator,
      ...standard('Reset Zoom', 'Zoom In', 'Zoom Out'),
    ],
    Window: [...standard('Minimize', 'Zoom'), ...(isMac ? windows : [])],
  }
}
