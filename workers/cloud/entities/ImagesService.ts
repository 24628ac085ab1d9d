import type { CloudRecord, CloudResponse } from '@/shared/bus/requests/cloud'
import { CloudEntityService, isAccepted, type CloudSaveOptions, type VaultId } from '@/shared/cloud'
import { uploadTime } from '@/shared/cloud/contract'

export class ImagesService extends CloudEntityService {
  /**
   * The bytes alone, and with a stamp only those that it names. A failure is answered with its status, so that nobody
   * waits for the time-out of the bus.
   */
  override async retrieve(
    id: string,
    vaultId?: VaultId,
    dataStamp?: string,
  ): Promise<CloudResponse<CloudRecord> | Uint8Array> {
    const asked = { read: 'bytes', query: { dataStamp } } as const
    const response = await this.http.request<Uint8Array>('GET', this.pathOf(id, vaultId), asked)
    return isAccepted(response) && response.data ? response.data : { ...response, data: null }
  }

  override save(
    { data, ...image }: CloudRecord,
    options?: CloudSaveOptions,
    vaultId?: VaultId,
  ): Promise<CloudResponse<CloudRecord>> {
    const form = new FormData()
    const bytes = new Blob(data ? [data as BlobPart] : [])
    if (data) form.append('image', bytes)
    form.append('imageObject', JSON.stringify(image))
    const path = `${this.APIRoot(vaultId)}/${options?.create ? 'create' : 'update'}`
    return this.write('POST', path, form, uploadTime(bytes.size))
  }

  override saveBatch(
    images: CloudRecord[],
    vaultId?: VaultId,
    options?: CloudSaveOptions,
  ): Promise<CloudResponse<CloudRecord>[]> {
    return Promise.all(images.map(image => this.save(image, options, vaultId)))
  }
}
