import type { AppServices } from '@/services'
import { DatabaseOperation } from '@/shared/constants'
import { hasDraft } from '@/ui/drafts'
import { areLettersHeld } from '@/ui/focus/heldKeys'
import { namedModals } from '@/ui/namedScreens'
import { useDocumentStore } from '../document/useDocumentStore'
import { useImageStore } from '../image/useImageStore'
import { useStorageStore } from '../storage/useStorageStore'
import { useTabsStore } from '../tabs/useTabsStore'
import { useTasksStore } from '../tasks/useTasksStore'
import { useVaultConfigStore } from '../vaultConfig/useVaultConfigStore'

/**
 * Milliseconds. Files and the order of tabs are waited for no longer than this: the next start makes up for them. For
 * what can only be saved by this window, the person is asked then.
 */
const LONGEST_WAIT = 15_000
const PAUSE = 40
const PAUSE_BETWEEN_ATTEMPTS = 1000
/** Milliseconds in which the host closes the window once that is ready. */
const LONGEST_END = 4500

const UNSAVED_MODAL = 'unsaved'

export function saveEverything(): void {
  useTasksStore().flushStatus()
  void useDocumentStore().flush()
  useTabsStore().flushLayout()
}

/**
 * Saves at once what was typed, ticked or moved and is still waiting for its moment, when the window is closed or
 * hidden.
 */
export function registerLeaving(services: AppServices): void {
  const departure = window.hostBridge && createDeparture(services)
  window.addEventListener('pagehide', saveEverything)
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) saveEverything()
  })
  // The window stays open if this objects. A browser then asks the person whether to leave.
  window.addEventListener('beforeunload', event => {
    if (departure?.isReady()) return
    saveEverything()
    if (departure ? isWritten(services) : isSafe(services)) return
    event.preventDefault()
    void departure?.begin()
  })
}

/** Whether something that was typed has no place yet in which it could be saved. */
function isUnfinished(): boolean {
  return hasDraft() || areLettersHeld()
}

/** Whether the databases have everything. */
function isSaved({ workers }: AppServices): boolean {
  if (isUnfinished()) return false
  // When a newer version of the application has taken over the databases, nothing can be saved from here any more.
  // What was typed is kept for the next start.
  if (useStorageStore().trouble === 'outdated') return true
  return useDocumentStore().isSaved() && useImageStore().isSaved() && !workers.database.isSaving
}

/** Whether the files and the layout of the tabs are stored too, which only the desktop waits for. */
function isWritten(services: AppServices): boolean {
  return isSaved(services) && useVaultConfigStore().isSaved() && useDocumentStore().areFilesWritten()
}

/** Whether the next start would find everything, although some of it is not in the databases yet. */
function isKept({ workers }: AppServices): boolean {
  return !isUnfinished() && useDocumentStore().isKept() && useImageStore().isSaved() && !workers.database.isSaving
}

/** Whether a browser may leave. What is typed in a locked vault can only be kept until that is unlocked. */
function isSafe(services: AppServices): boolean {
  return isSaved(services) || (services.encryption.isLocked && isKept(services))
}

/**
 * What the window does on the desktop between the wish to close or reload it and its end.
 *
 * It saves, and says `ready` to the host, which has taken it off the screen and then closes it. On a slow machine, while a
 * large folder is imported for example, saving takes long. Then it is enough that the changes of pages are kept for the
 * next start (`UnsavedEdits`). Only when not even that succeeds is the person asked.
 */
function createDeparture(services: AppServices) {
  const host = window.hostBridge!
  let isRunning = false
  let isReady = false

  async function begin(): Promise<void> {
    if (isRunning) return
    isRunning = true
    tellState()
    services.workers.database.emit(DatabaseOperation.PACE_FILES, { isWriting: false })
    const signOfLife = setInterval(tellState, 2000)
    try {
      await saveUntilReady()
    } finally {
      clearInterval(signOfLife)
      isRunning = false
      services.workers.database.emit(DatabaseOperation.PACE_FILES, { isWriting: true })
    }
  }

  async function saveUntilReady(): Promise<void> {
    const began = Date.now()
    let lastAttempt = began
    while (isRunning) {
      const isLate = Date.now() - began > LONGEST_WAIT
      const isEnough = isLate ? isKept : isWritten
      if (isEnough(services)) return leave()
      if (hasDraft() || isLate) void ask()
      await pause(PAUSE)
      if (Date.now() - lastAttempt < PAUSE_BETWEEN_ATTEMPTS) continue
      lastAttempt = Date.now()
      saveEverything()
      useDocumentStore()
        .keepAgain()
        .catch(() => {})
    }
  }

  async function leave(): Promise<void> {
    isReady = true
    host.tellLeaving('ready')
    await pause(LONGEST_END)
    isReady = false
  }

  const isAsking = () => services.modalStack.isOpen(UNSAVED_MODAL)
  const tellState = () => host.tellLeaving(hasDraft() || isAsking() ? 'asking' : 'saving')

  async function ask(): Promise<void> {
    if (isAsking()) return
    let isGivenUp = false
    host.tellLeaving('asking')
    await services.modalStack.show({
      name: UNSAVED_MODAL,
      component: namedModals.UnsavedModal,
      on: { leave: () => (isGivenUp = true) },
    })
    if (!isGivenUp) return stay()
    isRunning = false
    await leave()
  }

  function stay(): void {
    isRunning = false
    host.tellLeaving('staying')
  }
  // One that has said that it is ready is gone by now, and the next start opens another.
  host.on('stay-open', () => isReady || stay())

  return { begin, isReady: () => isReady }
}

function pause(milliseconds: number): Promise<void> {
  return new Promise(resolve => setTimeout(resolve, milliseconds))
}
