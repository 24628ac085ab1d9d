import type { KeySetOutcome } from '@/shared/bus/requests/database'
import type { RecoveryCheck, RecoveryFile, SealedKeySet, UserKeySet } from '@/shared/encryption/UserKeySet'
import type { User, Vault } from '@/shared/records'
import { KeyedQueue } from '@/shared/timing'
import type { WorkerContext } from '../context'
import { CloudWrapper } from '../sync/protocol/CloudWrapper'
import { CONFLICT, demand, SIGNED_OUT } from '../sync/protocol/replies'
import { UnlockedKeys } from '../sealing/UnlockedKeys'

const MOST_ATTEMPTS = 3

/** The keys of the signed-in user: there are none, they are locked, or they are unlocked. */
export class AccountKeys {
  unlocked: UnlockedKeys | null = null
  private hasKeys = false
  /** The key sets that were opened since the start, by their sealed texts. */
  private readonly opened = new Map<string, UserKeySet>()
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
      const user = await this.readUser()
      const privateKeys = user?.privateKeys
      if (!user) this.opened.clear()
      else if (privateKeys && !user.heldKeys) await this.hold(user)
      this.hasKeys = Boolean(privateKeys)
      await this.become(privateKeys === this.unlocked?.sealedKeySet ? this.unlocked : null)
    })
  }

  /**
   * Whether the keys are unlocked with it. A key that does not fit changes nothing. One that opens only the keys which
   * this device had before the account got others is remembered until the present ones are opened too.
   */
  unlockPrivateKeys(passphraseKey: string): Promise<boolean> {
    return this.inTurn(async () => {
      const user = await this.readUser()
      if (!user) return true
      const { decryptUserPrivateKeys } = await import('@/shared/encryption')
      const failures: unknown[] = []
      const texts = new Set([user.privateKeys ?? '', user.heldKeys?.privateKeys ?? ''])
      for (const text of texts) {
        try {
          this.opened.set(text, decryptUserPrivateKeys(text, passphraseKey))
        } catch (error) {
          failures.push(error)
        }
      }
      if (failures.length < texts.size && (await this.unlock(user))) return true
      console.warn("couldn't unlock user encryption keys", failures[0])
      return false
    })
  }

  async needsFormerKeys(): Promise<boolean> {
    return this.isLocked && this.opened.has((await this.readUser())?.privateKeys ?? '')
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
   * its records unreadable, so only that itself may take its place, when it was recovered. This device may have the first
   * one although a backup that does not know it was put back.
   */
  storeKeySet(sealed: SealedKeySet, passphraseKey: string, isRecovered: boolean): Promise<KeySetOutcome> {
    return this.inTurn(async () => {
      const kit = await import('@/shared/encryption')
      const keySet = kit.decryptUserPrivateKeys(sealed.privateKeys, passphraseKey)
      const keySetId = kit.keySetIdOf(keySet)
      const known = await this.readUser()
      if (known?.privateKeys && !isRecovered) return 'has keys'
      const cloud = new CloudWrapper(this.context, 'user')
      let replaced: unknown
      for (let attempt = 1; attempt <= MOST_ATTEMPTS; attempt++) {
        const { status, data: user } = await cloud.retrieve('', '')
        if (status === SIGNED_OUT) return 'signed out'
        if (status !== 200 || !user) return 'unreachable'
        if (user['privateKeys'] && !isRecovered) return 'has keys'
        if (user['keySetId'] && user['keySetId'] !== keySetId) {
          if (known?.heldKeys?.keySetId !== keySetId) return 'has keys'
          // The recovery file is that of the keys which this device had before. The present ones may be open already.
          this.opened.set(known.heldKeys.privateKeys, keySet)
          return (await this.unlock(known)) ? 'stored' : 'has keys'
        }
        if (attempt === 1) replaced = user['privateKeys']
        if (user['privateKeys'] !== replaced) break

        const change = { id: user.id, ...sealed, keySetId }
        const saved = await cloud.save({ ...change, baseRevision: user['revision'] }, { create: false }, '')
        // Something else of the account has changed, as it does right after signing in.
        if (saved.status === CONFLICT) continue
        if (saved.status !== 200) return 'unreachable'
        this.opened.set(sealed.privateKeys, keySet)
        await this.unlock(await this.context.$deviceService.Users.save('', change))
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

  /** Whether the account has other keys in the cloud than here. Another device may have changed them a moment ago. */
  async areOutdated(): Promise<boolean> {
    const { data: user } = await demand(new CloudWrapper(this.context, 'user').retrieve('', ''))
    return Boolean(user?.['privateKeys']) && user!['privateKeys'] !== this.unlocked?.sealedKeySet
  }

  /**
   * With the key set of the account, and all with which this device has sealed its records. While one of them is missing
   * the vaults stay locked, since what cannot be read could be taken for empty.
   */
  private async unlock(user: User): Promise<boolean> {
    const { privateKeys, heldKeys } = user
    const keySet = privateKeys && this.opened.get(privateKeys)
    if (!keySet) return false
    const kit = await import('@/shared/encryption')
    const keySetId = kit.keySetIdOf(keySet)
    const isHeld = async () =>
      heldKeys?.keySetId
        ? heldKeys.keySetId === keySetId
        : !heldKeys || (await this.opensVaults(new UnlockedKeys(this.context, kit, keySet, privateKeys)))
    const holder = this.opened.get(heldKeys?.privateKeys ?? '') ?? ((await isHeld()) ? keySet : null)
    if (!holder) return false

    const held = [holder, ...(heldKeys?.former ? kit.openFormerKeys(heldKeys.former, holder) : [])]
    const former = held.filter(other => kit.keySetIdOf(other) !== keySetId)
    if (heldKeys?.privateKeys !== privateKeys || heldKeys.keySetId !== keySetId || user.keySetId !== keySetId)
      await this.hold(user, keySetId, former.length > 0 ? kit.sealFormerKeys(former, keySet) : undefined)
    await this.become(new UnlockedKeys(this.context, kit, keySet, privateKeys, former))
    return true
  }

  /** Earlier versions did not note which keys they had. */
  private async opensVaults(keys: UnlockedKeys): Promise<boolean> {
    const vaults = this.context.$deviceService.vaultDatabases.list().filter(({ vault }) => vault.type === 'remote')
    const sealed = await Promise.all(vaults.map(vault => vault.listEncryptionKeys()))
    return sealed.flat().every(key => keys.hasSealed(key))
  }

  /** Notes the account's keys as those of this device. On a full disk the next start may ask for both passphrases. */
  private async hold(user: User, keySetId?: string, former?: string): Promise<void> {
    const { id, privateKeys, passphraseSalt, hkdfSalt } = user
    const heldKeys = { privateKeys: privateKeys ?? '', passphraseSalt, hkdfSalt, keySetId, former }
    await this.context.$deviceService.Users.save('', { id, keySetId, heldKeys }).catch((error: unknown) => {
      console.warn('The keys of this device were not noted', error)
    })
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
