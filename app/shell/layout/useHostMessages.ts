import { useServices } from '@/services'
import { reachVault, useEventStore } from '@/store'
import type { CapturedPage, ReminderTarget } from '../../../bridge/HostEvents'
import { appendToToday, createCapturedPage } from './quickCapture'
import { openEventModal } from '../openEventModal'
import { useHostEvent } from './useHostEvent'

/** What the tray, the application menu, reminders and the Quick Capture window ask of the main window. */
export function useHostMessages(): void {
  const services = useServices()
  const { shortcutsManager, utils, modalStack, tracking } = services
  const events = useEventStore()

  async function openEvent({ id, occurrenceId, vaultId }: ReminderTarget): Promise<void> {
    await reachVault(vaultId)
    await modalStack.hideAll()
    const event = events.byId(occurrenceId) ?? events.byId(id)
    if (event) openEventModal(event, modalStack)
    else utils.showMiscNotification('This event is no longer there')
  }

  /** The Quick Capture window then shows that it could not be saved, and keeps the text. */
  function refuseWhileLocked(): void {
    if (services.encryption.isVaultLocked) throw new Error('The vault is locked')
  }

  async function captureLine(text: string): Promise<void> {
    refuseWhileLocked()
    await appendToToday(text)
    tracking.trackEvent('quick-capture', { action: 'submit' })
  }

  async function capturePage(page: CapturedPage): Promise<void> {
    refuseWhileLocked()
    await createCapturedPage(page)
    tracking.trackEvent('quick-capture-add-page')
  }

  function tellOfTakenShortcut(): void {
    utils.showMiscNotification('Another program has the keys of Quick Capture', {
      action: 'redirect',
      actionText: 'Choose others',
      callback: () => utils.navigation.openSettings('keybinds'),
    })
  }

  useHostEvent('shortcut-taken', tellOfTakenShortcut)
  useHostEvent('new-document', () => shortcutsManager.runShortcut(shortcutsManager.availableShortcuts.NEW_DOCUMENT))
  useHostEvent('search', query => services.events.emit('open-full-search', { query }))
  useHostEvent('open-event', openEvent)
  useHostEvent('open-preferences', settingsTab => utils.navigation.openSettings(settingsTab, 'Tray'))
  useHostEvent('quick-capture', captureLine)
  useHostEvent('quick-capture-page', capturePage)
}
