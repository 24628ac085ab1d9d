import type { AttachmentMove, AttachmentWrite, FileOutcome } from '@/shared/vaultFolder'
import type { WorkerContext } from '../context'

export const AttachmentDeviceMessage = {
  CREATE: 'attachment:create',
  MOVE: 'attachment:move',
  DELETE: 'attachment:delete',
} as const

/** The files of images and other attachments. */
export class AttachmentDeviceIO {
  constructor(private readonly context: WorkerContext) {}

  async create(attachment: AttachmentWrite): Promise<FileOutcome> {
    return (await this.context.invoke('deviceService', AttachmentDeviceMessage.CREATE, attachment)).payload
  }

  async move(move: AttachmentMove): Promise<FileOutcome> {
    return (await this.context.invoke('deviceService', AttachmentDeviceMessage.MOVE, move)).payload
  }

  async exists(filepath: string): Promise<boolean> {
    return (await this.context.invoke('deviceService', 'entity:exists', { filepath })).payload
  }

  async delete(attachment: Pick<AttachmentWrite, 'vaultId' | 'filepath'>): Promise<FileOutcome> {
    return (await this.context.invoke('deviceService', AttachmentDeviceMessage.DELETE, attachment)).payload
  }
}
