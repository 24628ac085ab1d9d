import { debounce } from 'lodash-es'
import type { Host } from '../Host'
import { inMainWindow } from '../menus/menuActions'
import { NotificationManager } from './NotificationManager'

export function registerReminders(host: Host): void {
  const { requests, shell } = host
  const manager = new NotificationManager(({ title, body, ...about }) =>
    shell.notify({ title, body, stays: true, about }),
  )
  // Most lines that move to another page are gone for a moment only.
  const review = debounce(() => shell.withdrawNotifications(about => !manager.isDue(about)), 1000)
  shell.on('notification', ({ kind, ...target }) => inMainWindow(host, main => main.send(`open-${kind}`, target)))
  shell.on('resume', () => manager.look())

  requests.register('notification:initialize', ({ vaultId, localConfig, integrations }) =>
    manager.initialize(vaultId, localConfig, integrations),
  )
  requests.register('notification:schedule', records => manager.scheduleEvents(records))
  requests.register('notification:updateEvent', ({ vaultId, change }) => {
    manager.updateEvent(vaultId, change)
    review()
  })
  requests.register('notification:updateIntegration', ({ vaultId, change }) =>
    manager.updateIntegration(vaultId, change),
  )
  requests.register('notification:updateLocalConfig', ({ vaultId, change }) =>
    manager.updateLocalConfig(vaultId, change),
  )
  requests.register('notification:removeVault', ({ vaultId }) => manager.removeVault(vaultId))
}
