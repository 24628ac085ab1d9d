import { createDeviceDriver } from './createDeviceDriver'
import { createHostBridge } from './createHostBridge'
import { HostConnection } from './HostConnection'
import { HostEventTable } from './HostEventTable'
import { keepWindow } from './keepWindow'
import type { PageFacts } from './PageFacts'
import { watchWindow } from './watchWindow'

/** The host puts this script into the page, before the page's own, and calls it with these facts. */
declare const pageFacts: PageFacts

const windowEvents = new HostEventTable()
const deviceEvents = new HostEventTable()
const host = new HostConnection(pageFacts.secret, (event, data, taken) => {
  // These are for the device drivers alone.
  if (event === 'file-watcher-batch') return deviceEvents.deliver(event, data, taken)
  deviceEvents.deliver(event, data)
  windowEvents.deliver(event, data, taken)
})

window.hostBridge = createHostBridge(host, windowEvents, pageFacts)
window.devicedriver = createDeviceDriver(host, deviceEvents)

// Databases that are not persistent may be thrown away when the disk runs full.
void navigator.storage.persist()
keepWindow(host)
watchWindow(host)
