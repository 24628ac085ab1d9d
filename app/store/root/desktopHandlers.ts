import type { AppServices } from '@/services'
import { DatabaseOperation, IntegrationsOperation, IntegrationType } from '@/shared/constants'
import { toDayKey } from '@/shared/dates'
import type { ReminderTarget } from '../../../bridge/HostEvents'
import { useAppSettingsStore } from '../appSettings/useAppSettingsStore'
import { useAutoUpdaterStore } from '../autoUpdater/useAutoUpdaterStore'
import { useDocumentStore } from '../document/useDocumentStore'
import { useIntegrationStore } from '../integration/useIntegrationStore'
import { useMiscStore } from '../misc/useMiscStore'
import { useTasksStore } from '../tasks/useTasksStore'
import { reachVault } from '../vault/reachVault'
import { connectIntegration } from './connectIntegration'

/** How often others' work on a network drive is looked for while somebody stays in the window. */
const LOOKING_INTERVAL = 60_000

/** Answers those messages of the host that concern no single screen. */
export function registerDesktopHandlers(services: AppServices): void {
  const host = window.hostBridge
  if (!host) return
  const misc = useMiscStore()
  const database = services.workers.database

  host.on('received-link', (action, data) => {
    if (action === 'integration-add' && data) void connectIntegration(services, data)
  })

  host.on('system:suspend', () => database.emit(DatabaseOperation.EMIT, { event: 'device:pause' }))
  host.on('system:resume', () => database.emit(DatabaseOperation.EMIT, { event: 'device:resume' }))
  host.on('system:theme', dark => useAppSettingsStore().updatePrefersColorScheme(dark ? 'DARK' : 'LIGHT'))

  host.on('tray-hidden', () => void useAppSettingsStore().updatePlatformOptions({ windowsTray: false }))

  const lookAround = () => {
    if (misc.windowFocused) window.devicedriver?.Vault.lookAround()
  }
  const follow = (hasFocus: boolean) => {
    misc.setWindowFocus(hasFocus)
    database.emit(DatabaseOperation.PACE_FILES, { isWriting: hasFocus })
    lookAround()
  }
  setInterval(lookAround, LOOKING_INTERVAL)
  host.on('focus', () => follow(true))
  host.on('blur', () => follow(false))
  host.on('maximize', () => misc.setWindowMaximized(true))
  host.on('unmaximize', () => misc.setWindowMaximized(false))
  void misc.setFocusWindowState()
  void misc.initializeWindowMaximized()

  host.on('open-task', target => void openTask(services, target))
  host.on('apple-calendar-sync', () => refreshAppleCalendar(services))
  host.on('track-event', (eventType, properties) => services.tracking.trackEvent(eventType, properties))
  host.on('host-log', text => console.info(text))
  registerUpdateHandlers(services)
}

function registerUpdateHandlers({ entities }: AppServices): void {
  const { mutations } = useAutoUpdaterStore()
  const host = window.hostBridge!
  const checked = () => mutations.updateChecking(false)
  host.on('checking-for-update', () => {
    mutations.updateError(false)
    mutations.updateChecking(true)
  })
  host.on('update-available', checked)
  host.on('update-not-available', checked)
  host.on('download-start', () => mutations.updateDownloading(true))
  host.on('download-progress', progress => mutations.updateProgress(percentOf(progress)))
  host.on('download-end', () => {
    mutations.updateDownloading(false)
    entities.autoUpdater.onDownloadEnd()
  })
  host.on('update-downloaded', () => {
    mutations.updateDownloading(false)
    mutations.updateAvailable(true)
    entities.autoUpdater.onDownloaded()
  })
  host.on('auto-updater-error', () => {
    checked()
    mutations.updateDownloading(false)
    mutations.updateError(true)
  })
}

function percentOf(progress: unknown): number {
  if (typeof progress === 'number') return progress
  const { percent } = (progress ?? {}) as { percent?: unknown }
  return typeof percent === 'number' ? percent : 0
}

/** Of a repeating task this leads to the day for which it rang: only there can that day be ticked. */
async function openTask(services: AppServices, { id, occurrenceId, vaultId, start }: ReminderTarget): Promise<void> {
  const { entities, utils } = services
  await reachVault(vaultId)
  const { byId } = useTasksStore()
  const task = byId(occurrenceId) ?? byId(id)
  if (task && !task.recurrentId) return entities.task.showInContext(task)

  const date = new Date(start)
  // Where nobody has written in that day yet, the task is known only to its page, which is not stored.
  const isThere = task ?? (await useDocumentStore().openDay(toDayKey(date)))?.content?.includes(id)
  if (isThere) await entities.myDay.open({ data: { date, focus: id } })
  else utils.showMiscNotification('This task is no longer there')
}

function refreshAppleCalendar(services: AppServices): void {
  for (const { id, vaultId } of useIntegrationStore().byType(IntegrationType.APPLE_CALENDAR)) {
    services.workers.integrations.emit(IntegrationsOperation.MANUAL_RUN, { vaultId, id })
  }
}
