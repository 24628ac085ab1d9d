import { ref } from 'vue'
import { useServices, type AppServices } from '@/services'
import type { KeySetOutcome } from '@/shared/bus/requests/database'
import { DatabaseOperation, ServiceKey } from '@/shared/constants'
import type { UserKeySet } from '@/shared/encryption/UserKeySet'
import { useDocumentStore, useUserStore, useVaultStore, type EditSeal, type WindowEncryption } from '@/store'
import { isWriting } from '@/ui/focus/fields'
import { askToSignIn } from '@/utilities/askToSignIn'

const UNLOCK_MODAL = 'encryption-passphrase-modal'

const loadKit = () => import('@/shared/encryption')
const loadSession = () => import('./session/sessionKey')

/** The window's side of the account's keys. It knows the passphrase for a moment; the keys stay in the database worker. */
export class EncryptionService implements WindowEncryption {
  editSeal: EditSeal | null = null
  private restoring: Promise<boolean> | undefined
  private asking: Promise<void> | undefined
  private readonly needsPassphrase = ref(false)
  private readonly wasDeclined = ref(false)

  constructor(
    private readonly services: AppServices,
    /** Others start after the first screen, but that waits for the pages of an encrypted vault. */
    private readonly startWorker: () => void,
  ) {}

  isEncryptionEnabled(): boolean {
    return Boolean(useUserStore().user?.privateKeys)
  }

  get isLocked(): boolean {
    return this.needsPassphrase.value || this.wasDeclined.value
  }

  get isVaultLocked(): boolean {
    return this.wasDeclined.value && useVaultStore().active?.type === 'remote'
  }

  async isEncryptionUnlocked(): Promise<boolean> {
    const asked = { callerContext: 'encryption/encryption isEncryptionUnlocked' }
    return (
      (await this.services.serviceRegistry.invoke(
        ServiceKey.DATABASE,
        DatabaseOperation.DID_RESTORE_SESSION_KEY,
        asked,
      )) === true
    )
  }

  async enableEncryption(passphrase: string): Promise<KeySetOutcome> {
    const { serviceRegistry, tracking } = this.services
    tracking.trackEventV2('Encryption', { action: 'End-to-end Encryption Start' })
    const outcome = await this.storeKeySet((await loadKit()).createUserPrivateKeys(), passphrase, false)
    if (outcome !== 'stored') return outcome
    serviceRegistry.emit(ServiceKey.DATABASE, DatabaseOperation.ENABLE_ENCRYPTION, {})
    tracking.trackEventV2('Encryption', { action: 'End-to-end Encryption Complete' })
    return outcome
  }

  /** The key set stays the same, so everything that was sealed stays readable. */
  async recoverAccount(keys: UserKeySet, passphrase: string): Promise<KeySetOutcome> {
    const outcome = await this.storeKeySet(keys, passphrase, true)
    if (outcome === 'stored') await this.services.modalStack.hide(UNLOCK_MODAL)
    return outcome
  }

  /**
   * False for a wrong passphrase. Where this device has sealed its records with other keys than the account has by now,
   * it may need that of each, one after the other.
   */
  async unlock(passphrase: string): Promise<boolean> {
    const { user } = useUserStore()
    for (const { passphraseSalt, hkdfSalt } of [user ?? {}, user?.heldKeys ?? {}]) {
      if (!user || !passphraseSalt || !hkdfSalt) return false
      const data = await (await loadKit()).derivePassphraseKey(passphrase, { passphraseSalt, hkdfSalt })
      if (await this.unlockWith(data, user.id)) return true
      if (user.heldKeys?.privateKeys === user.privateKeys) return false
    }
    return false
  }

  /** Whether the account has got other keys than those with which this device has sealed its records. */
  get hasOtherKeys(): boolean {
    const { keySetId, heldKeys } = useUserStore().user ?? {}
    return Boolean(heldKeys?.keySetId) && heldKeys?.keySetId !== keySetId
  }

  /** Whether another device has put the keys of this one under a new passphrase. */
  get hasNewPassphrase(): boolean {
    const { passphraseSalt, heldKeys } = useUserStore().user ?? {}
    return Boolean(heldKeys?.keySetId) && !this.hasOtherKeys && heldKeys?.passphraseSalt !== passphraseSalt
  }

  /** Whether this device has these other keys already, and lacks only its own earlier ones. */
  async needsFormerPassphrase(): Promise<boolean> {
    const { serviceRegistry } = this.services
    return (await serviceRegistry.invoke(ServiceKey.DATABASE, 'database needs former keys', {})) === true
  }

  /** Tried once, when the window starts. */
  restoreKeyFromSession(): Promise<boolean> {
    return (this.restoring ??= this.restore().catch((error: unknown) => {
      console.warn('The session key could not be restored', error)
      return false
    }))
  }

  /** Resolves when it is closed, and what follows from that has begun. */
  async openPassphraseModal(onSuccess = () => {}, onClosed = () => this.leaveLockedVault()): Promise<void> {
    const { modalStack } = this.services
    if (modalStack.isOpen(UNLOCK_MODAL)) return
    const component = () => import('./unlock/UnlockPassphraseModal.vue')
    await modalStack.show({ name: UNLOCK_MODAL, component, bind: { name: 'EncryptionPassphraseModal' } })
    // A recovery unlocks too, in dialogs above this one.
    if (await this.isEncryptionUnlocked()) onSuccess()
    else onClosed()
  }

  async unlockFirst(): Promise<boolean> {
    if (!this.isEncryptionEnabled() || (await this.isEncryptionUnlocked())) return true
    await this.services.modalStack.hide(UNLOCK_MODAL)
    return new Promise(resolve => {
      void this.openPassphraseModal(
        () => resolve(true),
        () => resolve(false),
      )
    })
  }

  /**
   * The database finds the keys locked with every new connection. Who has declined to unlock them is left in peace, and
   * who is writing goes on: a notice asks them. Until it is known whether they have declined, nothing asks again.
   */
  askForPassphrase(): Promise<void> {
    return (this.asking ??= this.ask().finally(() => (this.asking = undefined)))
  }

  async createRecoveryKey(): Promise<void> {
    const { createRecoveryKey } = await import('./recovery/createRecoveryKey')
    return createRecoveryKey(this.services)
  }

  /** The account has left this device. */
  async forget(userId: string): Promise<void> {
    this.needsPassphrase.value = false
    this.wasDeclined.value = false
    this.editSeal = null
    this.services.appStorage.delete((await loadSession()).sessionIdentifier(userId))
  }

  private async ask(): Promise<void> {
    if (this.wasDeclined.value || (await this.restoreKeyFromSession().then(() => this.isEncryptionUnlocked()))) return
    this.needsPassphrase.value = true
    if (!isWriting()) await this.openPassphraseModal()
  }

  private async unlockWith(data: string, userId: string): Promise<boolean> {
    const asked = { payload: { data, userId }, callerContext: 'encryption/encryption unlock private keys unlock' }
    const isUnlocked = await this.services.serviceRegistry.invoke(
      ServiceKey.DATABASE,
      DatabaseOperation.UNLOCK_PRIVATE_KEYS,
      asked,
    )
    if (isUnlocked === true) await this.stayUnlocked(data, userId)
    return isUnlocked === true
  }

  private async restore(): Promise<boolean> {
    const account = useUserStore()
    if (!account.user) await account.checkForUpdate()
    if (!account.user?.privateKeys) return false
    this.startWorker()
    const isUnlocked = await (await loadSession()).restoreKeyFromSession(this.services, account.user.id)
    if (isUnlocked) await this.loadEditSeal()
    return isUnlocked
  }

  private async storeKeySet(keys: UserKeySet, passphrase: string, isRecovered: boolean): Promise<KeySetOutcome> {
    const { sealed, passphraseKey: data } = await (await loadKit()).putUnderPassphrase(keys, passphrase)
    const asked = { payload: { sealed, data, isRecovered }, callerContext: 'encryption/encryption storeKeySet' }
    const outcome = await this.services.serviceRegistry.invoke(ServiceKey.DATABASE, 'database store key set', asked)
    if (outcome === 'signed out') askToSignIn(this.services)
    if (outcome !== 'stored') return typeof outcome === 'string' ? outcome : 'unreachable'

    const account = useUserStore()
    await account.checkForUpdate()
    if (account.user) await this.stayUnlocked(data, account.user.id, { wasLocked: isRecovered })
    return outcome
  }

  private async stayUnlocked(passphraseKey: string, userId: string, { wasLocked = true } = {}): Promise<void> {
    this.needsPassphrase.value = false
    this.wasDeclined.value = false
    await this.loadEditSeal()
    await (await loadSession()).storeKeyInSession(this.services, passphraseKey, userId).catch((error: unknown) => {
      console.warn('The passphrase will be asked for at the next start', error)
    })
    if (!wasLocked) return
    const vaults = useVaultStore()
    await useDocumentStore().recoverEdits(vaults.list.map(({ id }) => id))
    if (vaults.active?.type === 'remote') await vaults.reloadData(vaults.active.id)
  }

  private async loadEditSeal(): Promise<void> {
    const { seal, open, unsavedEditDatagram } = await loadKit()
    const keys = await this.services.serviceRegistry.invoke(ServiceKey.DATABASE, 'database get keys for edits', {})
    if (!Array.isArray(keys)) return
    this.editSeal = {
      seal: edit => seal(unsavedEditDatagram, edit, keys[0]!),
      open(text) {
        let failure: unknown
        for (const key of keys) {
          try {
            return open(unsavedEditDatagram, text, key)
          } catch (cause) {
            failure ??= cause
          }
        }
        throw new Error('An unsaved edit cannot be opened', { cause: failure })
      },
    }
  }

  private leaveLockedVault(): void {
    const vaults = useVaultStore()
    if (!this.isEncryptionEnabled()) return
    this.wasDeclined.value = true
    const [local] = vaults.local
    if (vaults.active?.type === 'remote' && local) void vaults.activate(local.id)
  }
}

/** With what only this feature's own screens ask of it. */
export function useEncryption(): EncryptionService {
  return useServices().encryption as EncryptionService
}
