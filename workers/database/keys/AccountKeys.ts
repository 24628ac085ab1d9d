import type { KeySetOutcome } from '@/shared/bus/requests/database'
import type { RecoveryCheck, RecoveryFile, SealedKeySet } from '@/shared/encryption/UserKeySet'
import type { User, Vault } from '@/shared/records'
import { KeyedQueue } from '@/shared/timing'
import type { WorkerContext } from '../context'
import { CloudWrapper } from '../sync/protocol/CloudWrapper'
import { CONFLICT, SIGNED_OUT } from '../sync/protocol/replies'
import { UnlockedKeys } from '../sealing/UnlockedKeys'

const MOST_ATTEMPTS = 3

/** The keys of the signed-in user: there are none, they are locked, or they are unlocked. */
export class AccountKeys {
  unlocked: UnlockedKeys | null = null
  private hasKeys = false
  private readonly steps = new KeyedQueue()
  private readonly waiting: (() => void)[] = []

  constructor(private readonly context: WorkerContext) {}

  get isEncryptionUnlocked(): boolean {
    return this.unlocked !== null
  }

  get isLocked(): boolean {
    return this.hasKeys && !this.unlocked
  }

  locks({ type }: Vault): boolean {
    return type === 'remote' && this.isLocked
  }

  /** Resolves when the keys are unlocked, or have left with their account. */
  untilNotLocked(): Promise<void> {
    return new Promise(resolve => (this.isLocked ? this.waiting.push(resolve) : resolve()))
  }

  /** Looks at the user record. Keys that another device has made, or put under another passphrase, are locked here. */
  refresh(): Promise<void> {
    return this.inTurn(async () => {
      const privateKeys = (await this.readUser())?.privateKeys
      this.hasKeys = Boolean(privateKeys)
      await this.become(privateKeys === this.unlocked?.sealedKeySet ? this.unlocked : null)
    })
  }

  /** False for a key that does not fit, which changes nothing. */
  unlockPrivateKeys(passphraseKey: string): Promise<boolean> {
    return this.inTurn(async () => {
      const user = await this.readUser()
      if (!user) return true
      try {
        await this.become(await this.open(user.privateKeys ?? '', passphraseKey))
        return true
      } catch (error) {
        console.warn("couldn't unlock user encryption keys", error)
        return false
      }
    })
  }

  /** On the web the passphrase key is kept under a key pair that the browser never gives away. */
  async restoreSessionKey(data: Uint8Array, userId: string): Promise<boolean> {
    const { sessionKey } = (await this.context.$deviceService.SessionData.retrieve('', userId)) ?? {}
    const { privateKey } = (sessionKey ?? {}) as Partial<CryptoKeyPair>
    const opened =
      privateKey && (await crypto.subtle.decrypt('RSA-OAEP', privateKey, Uint8Array.from(data)).catch(() => null))
    return opened ? this.unlockPrivateKeys(new TextDecoder().decode(opened)) : false
  }

  /**
   * The cloud takes the key set before anything is sealed with it. Another set over the account's first would make all
   * its records unreadable, so only the recovered one may take its place.
   */
  storeKeySet(sealed: SealedKeySet, passphraseKey: string, isRecovered: boolean): Promise<KeySetOutcome> {
    return this.inTurn(async () => {
      const unlocked = await this.open(sealed.privateKeys, passphraseKey)
      const cloud = new CloudWrapper(this.context, 'user')
      let replaced: unknown
      for (let attempt = 1; attempt <= MOST_ATTEMPTS; attempt++) {
        const { status, data: user } = await cloud.retrieve('', '')
        if (status === SIGNED_OUT) return 'signed out'
        if (status !== 200 || !user) return 'unreachable'
        if (user['privateKeys'] && !isRecovered) return 'has keys'
        if (attempt === 1) replaced = user['privateKeys']
        if (user['privateKeys'] !== replaced) break

        const change = { id: user.id, ...sealed }
        const saved = await cloud.save({ ...change, baseRevision: user['revision'] }, { create: false }, '')
        // Something else of the account has changed, as it does right after signing in.
        if (saved.status === CONFLICT) continue
        if (saved.status !== 200) return 'unreachable'
        await this.context.$deviceService.Users.save('', change)
        await this.become(unlocked)
        return 'stored'
      }
      return 'changed meanwhile'
    })
  }

  /** A file whose record never left this device would recover nothing, so the cloud takes that first. */
  async createRecoveryKey(): Promise<RecoveryFile | null> {
    if (!this.unlocked) return null
    const { keySet } = this.unlocked
    const { encryptedData, recoveryKey } = await (await import('@/shared/encryption')).createRecovery(keySet)
    const record = { id: crypto.randomUUID(), encryptedData }
    const { status } = await new CloudWrapper(this.context, 'recovery-keys').save(record, { create: true }, '')
    if (status !== 200) return null
    await this.context.$deviceService.RecoveryKeys.save('', record)
    return { id: record.id, recoveryKey }
  }

  async decryptAndVerifyRecoveryKey(id: string, recoveryKey: string): Promise<RecoveryCheck> {
    const record = await this.context.$deviceService.RecoveryKeys.retrieve('', id)
    return (await import('@/shared/encryption')).decryptAndVerifyRecovery(record?.encryptedData ?? '', recoveryKey)
  }

  private async open(sealedKeySet: string, passphraseKey: string): Promise<UnlockedKeys> {
    const kit = await import('@/shared/encryption')
    return new UnlockedKeys(this.context, kit, kit.decryptUserPrivateKeys(sealedKeySet, passphraseKey), sealedKeySet)
  }

  /** The databases of cloud vaults are open only while the keys are not locked. */
  private async become(unlocked: UnlockedKeys | null): Promise<void> {
    const { vaultDatabases, cloud } = this.context.$deviceService
    const isNew = unlocked !== null && unlocked !== this.unlocked
    this.unlocked = unlocked
    this.hasKeys ||= unlocked !== null
    await Promise.all(vaultDatabases.list().flatMap(database => (this.locks(database.vault) ? database.close() : [])))
    if (!this.isLocked) for (const resolve of this.waiting.splice(0)) resolve()
    if (isNew) void cloud.initializeVaultsSync()
  }

  /** As it is stored: opening its credentials would ask the system's key ring. */
  private async readUser(): Promise<User | undefined> {
    return (await this.context.$deviceService.Users.table('').list())[0]
  }

  private inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    return this.steps.run([''], work)
  }
}
