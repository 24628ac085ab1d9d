import { sumBy } from 'lodash-es'
import type { PayloadOf } from '@/shared/bus'
import type { SealedRecord } from '@/shared/bus/requests/encryption'
import type * as EncryptionKit from '@/shared/encryption'
import type { UserKeySet } from '@/shared/encryption/UserKeySet'
import type { WorkerContext } from '../context'
import { OpenedTexts } from './OpenedTexts'

/** From so many records, or characters in them, on the encryption worker does the work. */
const MANY = 20
const LONG = 200_000

/**
 * What can be done with the account's key set. It is in this thread's memory and nowhere else. Records that this device
 * has sealed with `former` ones can still be read, and everything new is sealed with the present one.
 */
export class UnlockedKeys {
  private readonly operations: EncryptionKit.EncryptionOperations
  private readonly opened = new OpenedTexts()
  readonly id: string
  private readonly proofKey: string
  private readonly former: UnlockedKeys[]
  private sealingsInWorker = 0

  constructor(
    private readonly context: WorkerContext,
    private readonly kit: typeof EncryptionKit,
    readonly keySet: UserKeySet,
    /** The `privateKeys` of the user record from which it was opened. */
    readonly sealedKeySet: string,
    former: UserKeySet[] = [],
  ) {
    this.operations = kit.createEncryptionOperations()
    this.id = kit.keySetIdOf(keySet)
    this.former = former.map(keys => new UnlockedKeys(context, kit, keys, ''))
    this.proofKey = this.deriveKey('seal proof')
  }

  createEncryptionKey(): string {
    return this.operations['encrypt asymmetric']({ data: this.kit.createSymmetricKey(), keys: this.pair })
  }

  /** Whether a record's key was sealed with a former key set, and so means nothing to other devices. */
  isFormer(encryptionKey: string | null | undefined): boolean {
    return this.former.some(keys => keys.hasSealed(encryptionKey))
  }

  /** A key for one purpose, which tells nothing of the key set. */
  deriveKey(purpose: string): string {
    return this.kit.keyedDigest(this.keySet.privateKey, `velnor ${purpose}`)
  }

  /** The present one, and then those that were derived from former key sets. */
  deriveKeys(purpose: string): string[] {
    return [this, ...this.former].map(keys => keys.deriveKey(purpose))
  }

  prove(text: string): string {
    return this.kit.keyedDigest(this.proofKey, text)
  }

  /** One sealed text for each of the values, which have their keys. */
  async seal(type: string, values: SealedRecord[]): Promise<string[]> {
    const texts = await this.sealSomewhere({ type, data: values, keys: this.pair })
    return values.map((value, index) => {
      const text = texts[index]
      if (typeof text !== 'string') throw new Error(`A ${type} could not be sealed`)
      this.opened.keep(type, { encryptionKey: value.encryptionKey, encryptedData: text }, value)
      return text
    })
  }

  /** The sealed fields of each record; null for one that cannot be opened. */
  async open(type: string, records: SealedRecord[]): Promise<(object | null)[]> {
    if (this.former.length === 0) return this.openOwn(type, records)
    const openers = records.map(({ encryptionKey }) => this.former.find(keys => keys.hasSealed(encryptionKey)) ?? this)
    const values = new Map<SealedRecord, object | null>()
    for (const keys of new Set(openers)) {
      const own = records.filter((_record, index) => openers[index] === keys)
      const opened = await keys.openOwn(type, own)
      for (const [index, record] of own.entries()) values.set(record, opened[index] ?? null)
    }
    return records.map(record => values.get(record) ?? null)
  }

  private async openOwn(type: string, records: SealedRecord[]): Promise<(object | null)[]> {
    const known = records.map(record => this.opened.get(type, record))
    const data = records.flatMap(({ encryptionKey, encryptedData }, index) =>
      known[index] ? [] : { encryptionKey, encryptedData },
    )
    const request = { type, data, keys: this.pair }
    const values = await (data.length < MANY && !areLong(data)
      ? this.operations['decrypt symmetric bulk'](request)
      : this.context.invoke('encryption', 'decrypt symmetric bulk', request))

    const remaining = values.values()
    return records.map((record, index) => {
      if (known[index]) return known[index]
      const value = remaining.next().value
      if (!value || value.encryptedData) return null
      this.opened.keep(type, record, value)
      return value
    })
  }

  hasSealed(encryptionKey: string | null | undefined): boolean {
    if (!encryptionKey) return false
    try {
      return Boolean(this.operations['decrypt asymmetric']({ data: encryptionKey, keys: this.pair }))
    } catch {
      return false
    }
  }

  /** In a first upload the worker is what all wait for, so while it is behind, a batch is sealed here. */
  private async sealSomewhere(request: PayloadOf<'encryption', 'encrypt symmetric bulk'>): Promise<unknown[]> {
    const { length } = request.data
    const isLittle = length < MANY && !areLong(request.data)
    const isDoneHere = isLittle || (length === MANY && this.sealingsInWorker >= 2)
    if (isDoneHere) return this.operations['encrypt symmetric bulk'](request)
    this.sealingsInWorker++
    return this.context.invoke('encryption', 'encrypt symmetric bulk', request).finally(() => this.sealingsInWorker--)
  }

  private get pair() {
    const { privateKey, publicKey } = this.keySet
    return { privateKey, publicKey }
  }
}

/** An image takes a second, for which nothing else would be saved. */
function areLong(records: object[]): boolean {
  const texts = records.flatMap((record): unknown[] => Object.values(record)).filter(value => typeof value === 'string')
  return sumBy(texts, 'length') > LONG
}
