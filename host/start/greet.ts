import type { Host } from '../Host'

/** Shows once what reminders will look like; some systems ask the person here whether they may. */
export function greet({ store, shell, appWindows }: Host): void {
  if (store.get('hasStartedBefore') === true) return
  store.set('hasStartedBefore', true)
  appWindows.main?.on('ready', () => {
    shell.notify({ title: 'velnor notification', body: 'This is how you will be notified.', silent: false })
  })
}
