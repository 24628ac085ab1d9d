import type {
  FileOutcome,
  VaultFileAnswer,
  VaultFileChange,
  VaultFileRequest,
  VaultFileWrite,
} from '@/shared/vaultFolder'
import type { WorkerContext } from '../context'
import type { DeviceIO } from './DeviceEntityWriter'

export const EntityDeviceMessage = {
  CREATE: 'entity:create',
  CREATE_BATCH: 'entity:createBatch',
  UPDATE: 'entity:update',
  UPDATE_BATCH: 'entity:updateBatch',
  DELETE: 'entity:delete',
  READ: 'entity:read',
  READ_BATCH: 'entity:batchRead',
} as const

/** The files of pages and events. */
export class EntityDeviceIO implements DeviceIO<VaultFileWrite> {
  private gathered: VaultFileChange[] = []
  private outcomes: Promise<FileOutcome[]> | null = null

  constructor(private readonly context: WorkerContext) {}

  async create(entity: VaultFileWrite): Promise<FileOutcome> {
    return (await this.context.invoke('deviceService', EntityDeviceMessage.CREATE, entity)).payload
  }

  async createBatch(vaultId: string, entities: VaultFileWrite[]): Promise<FileOutcome[]> {
    return (await this.context.invoke('deviceService', EntityDeviceMessage.CREATE_BATCH, { vaultId, entities })).payload
  }

  /**
   * The host works on one request of a vault after another. So what is asked for at once, such as the pages of an
   * archived folder, goes to it together.
   */
  async update(mods: VaultFileWrite, oldObj: VaultFileWrite): Promise<FileOutcome> {
    const place = this.gathered.push({ mods, oldObj }) - 1
    this.outcomes ??= Promise.resolve().then(() => this.updateGathered())
    return (await this.outcomes)[place]!
  }

  private async updateGathered(): Promise<FileOutcome[]> {
    const changes = this.gathered
    this.gathered = []
    this.outcomes = null
    const [only] = changes
    return changes.length === 1 && only
      ? [(await this.context.invoke('deviceService', EntityDeviceMessage.UPDATE, only)).payload]
      : (await this.context.invoke('deviceService', EntityDeviceMessage.UPDATE_BATCH, changes)).payload
  }

  async delete(entity: VaultFileWrite): Promise<FileOutcome> {
    return (await this.context.invoke('deviceService', EntityDeviceMessage.DELETE, entity)).payload
  }

  async read(request: VaultFileRequest): Promise<VaultFileAnswer> {
    return (await this.context.invoke('deviceService', EntityDeviceMessage.READ, request)).payload
  }

  async readBatch(requests: VaultFileRequest[]): Promise<VaultFileAnswer[]> {
    return (await this.context.invoke('deviceService', EntityDeviceMessage.READ_BATCH, requests)).payload
  }
}
