import type { FileOutcome, VaultFileAnswer, VaultFileRequest, VaultFileWrite } from '@/shared/vaultFolder'
import type { WorkerContext } from '../context'
import type { DeviceIO } from './DeviceEntityWriter'

export const EntityDeviceMessage = {
  CREATE: 'entity:create',
  CREATE_BATCH: 'entity:createBatch',
  UPDATE: 'entity:update',
  DELETE: 'entity:delete',
  READ: 'entity:read',
  READ_BATCH: 'entity:batchRead',
} as const

/** The files of pages and events. */
export class EntityDeviceIO implements DeviceIO<VaultFileWrite> {
  constructor(private readonly context: WorkerContext) {}

  async create(entity: VaultFileWrite): Promise<FileOutcome> {
    return (await this.context.invoke('deviceService', EntityDeviceMessage.CREATE, entity)).payload
  }

  async createBatch(vaultId: string, entities: VaultFileWrite[]): Promise<FileOutcome[]> {
    return (await this.context.invoke('deviceService', EntityDeviceMessage.CREATE_BATCH, { vaultId, entities })).payload
  }

  async update(mods: VaultFileWrite, oldObj: VaultFileWrite): Promise<FileOutcome> {
    return (await this.context.invoke('deviceService', EntityDeviceMessage.UPDATE, { mods, oldObj })).payload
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
