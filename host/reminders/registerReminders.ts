import { debounce } from 'lodash-es'
import type { Host } from '../Host'
import { inMainWindow } from '../menus/menuActions'
import { NotificationManager, type ReminderMemory } from './NotificationManager'

const MEMORY = 'reminders'

export function registerReminders(host: Host): void {
  const { requests, shell, store } = host
  const remember = () => store.set(MEMORY, manager.memory)
  const manager = new NotificationManager(
    ({ title, body, ...about }) => {
      remember()
      shell.notify({ title, body, stays: true, about })
    },
    store.get(MEMORY) as ReminderMemory | undefined,
  )
  host.beforeQuit(remember)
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
