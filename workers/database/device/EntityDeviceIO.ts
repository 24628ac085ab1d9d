import { isEqual } from 'lodash-es'
import type {
  FileOutcome,
  VaultFileAnswer,
  VaultFileChange,
  VaultFileRequest,
  VaultFileWrite,
} from '@/shared/vaultFolder'
import { askTogether } from '@/shared/timing'
import type { WorkerContext } from '../context'
import type { DeviceIO } from './DeviceEntityWriter'

export const EntityDeviceMessage = {
  CREATE: 'entity:create',
  CREATE_BATCH: 'entity:createBatch',
  UPDATE: 'entity:update',
  UPDATE_BATCH: 'entity:updateBatch',
  MOVE_BATCH: 'entity:moveBatch',
  DELETE: 'entity:delete',
  READ: 'entity:read',
  READ_BATCH: 'entity:batchRead',
} as const

/** The files of pages and events. */
export class EntityDeviceIO implements DeviceIO<VaultFileWrite> {
  /**
   * The host works on one request of a vault after another. So what is asked for at once, such as the pages of an
   * archived folder, goes to it together.
   */
  private readonly change = askTogether((changes: VaultFileChange[]) => this.changeAll(changes))

  constructor(private readonly context: WorkerContext) {}

  async create(entity: VaultFileWrite): Promise<FileOutcome> {
    return (await this.context.invoke('deviceService', EntityDeviceMessage.CREATE, entity)).payload
  }

  async createBatch(vaultId: string, entities: VaultFileWrite[]): Promise<FileOutcome[]> {
    return (await this.context.invoke('deviceService', EntityDeviceMessage.CREATE_BATCH, { vaultId, entities })).payload
  }

  update(mods: VaultFileWrite, oldObj: VaultFileWrite): Promise<FileOutcome> {
    return this.change({ mods, oldObj })
  }

  private async changeAll(changes: VaultFileChange[]): Promise<FileOutcome[]> {
    const moved = await this.moveUnchanged(changes.filter(isOnlyMoved))
    const others = changes.filter(change => !moved.has(change))
    const written = (await this.write(others)).values()
    return changes.map(change => moved.get(change) ?? written.next().value!)
  }

  /** The texts of thousands of pages need not travel to the host and back. */
  private async moveUnchanged(changes: VaultFileChange[]): Promise<Map<VaultFileChange, FileOutcome>> {
    if (changes.length === 0) return new Map()
    const moves = changes.map(({ mods, oldObj }) => {
      return { vaultId: mods.vaultId, from: oldObj.filepath!, to: mods.filepath!, updatedAt: mods.metadata.updatedAt }
    })
    const { payload: isMoved } = await this.context.invoke('deviceService', EntityDeviceMessage.MOVE_BATCH, moves)
    return new Map(changes.flatMap((change, at) => (isMoved[at] ? [[change, { filepath: moves[at]!.to }]] : [])))
  }

  private async write(changes: VaultFileChange[]): Promise<FileOutcome[]> {
    const [only] = changes
    if (!only) return []
    return changes.length === 1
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

function isOnlyMoved({ mods, oldObj }: VaultFileChange): boolean {
  const { filepath } = mods
  return Boolean(filepath && oldObj.filepath && filepath !== oldObj.filepath) && isEqual(mods, { ...oldObj, filepath })
}
