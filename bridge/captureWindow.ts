import { createDeviceDriver } from './createDeviceDriver'
import { createSettingsAccess } from './createHostBridge'
import { HostConnection } from './HostConnection'
import { HostEventTable } from './HostEventTable'
import { keepWindow } from './keepWindow'
import type { FirstFacts } from './PageFacts'
import type { QuickCaptureBridge } from './QuickCaptureBridge'
import { readFacts } from './readFacts'
import { silenceBrowserKeys } from './silenceBrowserKeys'

/** The host puts this script into the page, before the page's own. By the secret it will know its window. */
declare const windowSecret: string
declare const firstFacts: FirstFacts

const events = new HostEventTable()
const host = new HostConnection(windowSecret, (event, data, taken) => events.deliver(event, data, taken))
const { config, settings } = readFacts(windowSecret, firstFacts)
const isMac = config.os === 'mac'

const quickCaptureBridge: QuickCaptureBridge = {
  on: (event, callback) => events.on(event, callback),
  close: source => host.send('quickCapture:close', source),
  appendToDailyDoc: text => host.request('quickCapture:appendToDailyDoc', text),
  addPage: page => host.request('quickCapture:addPage', page),
  resize: height => host.send('quickCapture:resize', height),
  trackEvent: (eventType, properties) => host.send('quickCapture:trackEvent', { eventType, properties }),
  store: createSettingsAccess(host, settings),
  isMac: () => isMac,
  config,
}
Object.assign(window, { quickCaptureBridge, devicedriver: { Assistant: createDeviceDriver(host, events).Assistant } })

keepWindow(host)
silenceBrowserKeys(config)
