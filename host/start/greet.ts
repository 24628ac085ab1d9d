import type { Host } from '../Host'

/** Shows at the first start what reminders will look like. Some systems then ask whether velnor may show them. */
export function greet({ store, shell, appWindows }: Host): void {
  if (store.get('hasStartedBefore') === true) return
  store.set('hasStartedBefore', true)
  appWindows.main?.on('ready', () => {
    shell.notify({ title: 'velnor notification', body: 'This is how you will be notified.', silent: false })
  })
}
