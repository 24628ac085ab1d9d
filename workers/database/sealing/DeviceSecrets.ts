import { cloneDeepWith, pickBy } from 'lodash-es'
import { isSealedOnDevice, SEALED_ON_DEVICE } from '@/shared/integrations'
import type { WorkerContext } from '../context'

interface Holder {
  data?: unknown
}

/** The tokens of the accounts, and the person's key for the assistant. */
function secretsOf(record: Holder): string[] {
  const { credentials, apiKey } = (record.data ?? {}) as { credentials?: unknown; apiKey?: unknown }
  const tokens = Object.values(pickBy(credentials ?? {}, (_value, name) => /token$/i.test(name)))
  return [credentials, ...tokens, apiKey].filter((value): value is string => typeof value === 'string' && value !== '')
}

export function hasSealedSecret(record: Holder): boolean {
  return secretsOf(record).some(isSealedOnDevice)
}

/**
 * Encrypts the secrets of integrations with the system's key ring. Only the secrets themselves are replaced, since the
 * rest of the record is read and synced without them. Where there is no key ring they stay open, and while it is locked
 * they stay encrypted.
 */
export class DeviceSecrets {
  /** The same secret always gets the same encrypted text. Otherwise every save would count as a change. */
  private readonly sealed = new Map<string, string>()
  private readonly opened = new Map<string, string>()

  constructor(private readonly context: WorkerContext) {}

  seal<Row extends Holder>(record: Row): Promise<Row> {
    return this.replace(record, async text => {
      if (isSealedOnDevice(text)) return text
      if (!this.sealed.has(text)) {
        const sealed = await this.ask('subtle:encrypt', text)
        if (sealed) this.remember(text, SEALED_ON_DEVICE + sealed)
      }
      return this.sealed.get(text) ?? text
    })
  }

  open<Row extends Holder>(record: Row): Promise<Row> {
    return this.replace(record, async text => {
      if (isSealedOnDevice(text) && !this.opened.has(text)) {
        const secret = await this.ask('subtle:decrypt', text.slice(SEALED_ON_DEVICE.length))
        if (secret) this.remember(secret, text)
      }
      return this.opened.get(text) ?? text
    })
  }

  private async replace<Row extends Holder>(record: Row, turn: (text: string) => Promise<string>): Promise<Row> {
    const turned = new Map<unknown, string>()
    for (const text of secretsOf(record)) turned.set(text, await turn(text))
    if (turned.size === 0) return record
    return { ...record, data: cloneDeepWith(record.data, value => turned.get(value)) as unknown }
  }

  private async ask(operation: 'subtle:encrypt' | 'subtle:decrypt', data: string): Promise<string | null> {
    if (this.context.$config.platform !== 'desktop') return null
    return (await this.context.invoke('deviceService', operation, { data })).payload ?? null
  }

  private remember(secret: string, sealed: string): void {
    this.sealed.set(secret, sealed)
    this.opened.set(sealed, secret)
  }
}
