import { createDeviceDriver } from './createDeviceDriver'
import { createHostBridge } from './createHostBridge'
import { hearMenuKeys } from './hearMenuKeys'
import { HostConnection } from './HostConnection'
import { HostEventTable } from './HostEventTable'
import { keepWindow } from './keepWindow'
import type { FirstFacts } from './PageFacts'
import { readFacts } from './readFacts'
import { silenceBrowserKeys } from './silenceBrowserKeys'
import { watchWindow } from './watchWindow'

/** The host puts this script into the page, before the page's own. By the secret it will know its window. */
declare const windowSecret: string
declare const firstFacts: FirstFacts

const windowEvents = new HostEventTable()
const deviceEvents = new HostEventTable()
const host = new HostConnection(windowSecret, (event, data, taken) => {
  // These are for the device drivers alone.
  if (event === 'file-watcher-batch') return deviceEvents.deliver(event, data, taken)
  deviceEvents.deliver(event, data)
  windowEvents.deliver(event, data, taken)
})

const facts = readFacts(windowSecret, firstFacts)

window.hostBridge = createHostBridge(host, windowEvents, facts)
window.devicedriver = createDeviceDriver(host, deviceEvents)

// Databases that are not persistent may be thrown away when the disk runs full.
void navigator.storage.persist()
keepWindow(host)
hearMenuKeys(host, facts.menuKeys, facts.config.os === 'mac')
silenceBrowserKeys(facts.config)
watchWindow(host)
