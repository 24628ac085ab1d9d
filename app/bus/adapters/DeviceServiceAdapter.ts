import type { AppServices } from '@/services'
import type { ServiceMessage } from '@/shared/bus'
import { DatabaseOperation, GenericOperation, ServiceKey } from '@/shared/constants'
import { giveWay } from '@/shared/timing'
import type { Adapter } from '../ServiceRegistry'

type Driver = Record<string, ((argument: unknown) => unknown) | undefined>

/** The words by which workers call the host's drivers; every other word means `Entity`. */
const drivers: Record<string, string> = {
  project: 'Project',
  image: 'Image',
  vault: 'Vault',
  assistant: 'Assistant',
  assistantAssetsManager: 'AssistantAssetManager',
  ai: 'AI',
  messaging: 'Messaging',
  notification: 'Notification',
  attachment: 'Attachment',
  network: 'Network',
  appleCalendarSync: 'AppleCalendarSync',
}

/** The host's side of the window. Off the desktop there is none, and every answer is null. */
export interface HostAccess {
  hostBridge: { createBridge(): void; crypto: Record<'encrypt' | 'decrypt', (data: string) => Promise<string>> }
  devicedriver: object
}

/**
 * Passes messages on between the workers and the host, which know only the window. The workers ask for files and the
 * like; the host tells the database worker, for example, that another program has changed a file.
 */
export class DeviceServiceAdapter implements Adapter {
  private bridgePort: MessagePort | null = null

  constructor(
    private readonly services: Pick<AppServices, 'serviceRegistry'>,
    private readonly host: HostAccess | null,
  ) {
    if (!host) return
    this.forwardFolderMessages()
    this.receiveBridgePort()
    host.hostBridge.createBridge()
  }

  async execute(operation: string, payload?: unknown): Promise<unknown> {
    if (!this.host) return null
    if (operation === GenericOperation.TRANSFER_PORT) return this.handPortToHost(payload as PortHandOver)
    if (operation === 'subtle:encrypt') return this.useSecureStorage('encrypt', payload as { data: string })
    if (operation === 'subtle:decrypt') return this.useSecureStorage('decrypt', payload as { data: string })

    const [word = '', method = ''] = operation.split(':')
    const driver = this.driver(Object.hasOwn(drivers, word) ? drivers[word]! : 'Entity')
    if (!driver || !Object.hasOwn(driver, method)) return null
    const answer = await driver[method]?.(payload)
    // Reading the listing of a large folder and passing it on both take the window's time. A key may come in between.
    if (operation === 'project:listRecursive') await giveWay()
    return answer ?? null
  }

  /** Null where the system has none, or it stays locked. */
  private async useSecureStorage(work: 'encrypt' | 'decrypt', { data }: { data: string }): Promise<string | null> {
    try {
      return await this.host!.hostBridge.crypto[work](data)
    } catch (error) {
      console.warn(`The system's secure storage could not ${work}`, error)
      return null
    }
  }

  private driver(name: string): Driver | undefined {
    return (this.host?.devicedriver as Record<string, Driver>)[name]
  }

  private forwardFolderMessages(): void {
    const { serviceRegistry } = this.services
    const forward = (hostEvent: string, operation: string, wrap: (data: unknown) => unknown) => {
      const listener = (data: unknown) => {
        serviceRegistry.service(ServiceKey.DATABASE)?.execute(operation, { payload: wrap(data) }, false)
      }
      const messaging = this.driver('Messaging') as { on?: (event: string, listener: (data: unknown) => void) => void }
      messaging?.on?.(hostEvent, listener)
    }
    forward('file-watcher-batch', DatabaseOperation.FILE_WATCHER_BATCH, events => ({ events }))
    forward('vault-local-changes-load', DatabaseOperation.LOAD_VAULT_CHANGES, data => data)
    forward('vault-initial-load', DatabaseOperation.LOAD_NEW_VAULT, data => data)
  }

  /** Embedded frames can post messages with ports as well; only the window's own bridge counts. */
  private receiveBridgePort(): void {
    const listener = (event: MessageEvent<unknown>) => {
      const [port] = event.ports
      if (event.source !== window || event.data !== 'bridge-port' || !port) return
      window.removeEventListener('message', listener)
      this.bridgePort = port
    }
    window.addEventListener('message', listener)
  }

  private handPortToHost({ key, message }: PortHandOver): null {
    this.bridgePort?.postMessage(key, [...message.ports])
    return null
  }
}

interface PortHandOver {
  key: string
  message: ServiceMessage & { ports: readonly MessagePort[] }
}
