import type { FileOutcome, FolderWrite } from '@/shared/vaultFolder'
import type { WorkerContext } from '../context'
import type { DeviceIO } from '../device/DeviceEntityWriter'
import { listGivenUp } from './folderContents'

export const ProjectDeviceMessage = {
  CREATE: 'project:create',
  CREATE_BATCH: 'project:createBatch',
  UPDATE: 'project:update',
  DELETE: 'project:delete',
} as const

/** The directories of folders. */
export class ProjectDeviceIO implements DeviceIO<FolderWrite> {
  constructor(private readonly context: WorkerContext) {}

  async create(folder: FolderWrite): Promise<FileOutcome> {
    return (await this.context.invoke('deviceService', ProjectDeviceMessage.CREATE, folder)).payload
  }

  async createBatch(_vaultId: string, folders: FolderWrite[]): Promise<FileOutcome[]> {
    return (await this.context.invoke('deviceService', ProjectDeviceMessage.CREATE_BATCH, folders)).payload
  }

  async update(mods: FolderWrite, oldObj: FolderWrite): Promise<FileOutcome> {
    return (await this.context.invoke('deviceService', ProjectDeviceMessage.UPDATE, { mods, oldObj })).payload
  }

  async delete({ vaultId, filepath }: FolderWrite): Promise<FileOutcome> {
    const files = await listGivenUp(this.context, vaultId, (filepath ?? '') + this.context.$config.sep)
    const removal = { vaultId, filepath, files }
    return (await this.context.invoke('deviceService', ProjectDeviceMessage.DELETE, removal)).payload
  }
}
