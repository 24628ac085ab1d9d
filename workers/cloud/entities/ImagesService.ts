import type { CloudRecord, CloudResponse } from '@/shared/bus/requests/cloud'
import { CloudEntityService, isAccepted, type CloudSaveOptions, type VaultId } from '@/shared/cloud'

export class ImagesService extends CloudEntityService {
  /** The bytes alone. A failure is answered with its status, so that nobody waits for the time-out of the bus. */
  override async retrieve(id: string, vaultId?: VaultId): Promise<CloudResponse<CloudRecord> | Uint8Array> {
    const response = await this.http.request<Uint8Array>('GET', this.pathOf(id, vaultId), { read: 'bytes' })
    return isAccepted(response) && response.data ? response.data : { ...response, data: null }
  }

  override save(
    { data, ...image }: CloudRecord,
    options?: CloudSaveOptions,
    vaultId?: VaultId,
  ): Promise<CloudResponse<CloudRecord>> {
    const form = new FormData()
    if (data) form.append('image', new Blob([data as BlobPart]))
    form.append('imageObject', JSON.stringify(image))
    return this.write('POST', `${this.APIRoot(vaultId)}/${options?.create ? 'create' : 'update'}`, form)
  }

  override saveBatch(
    images: CloudRecord[],
    vaultId?: VaultId,
    options?: CloudSaveOptions,
  ): Promise<CloudResponse<CloudRecord>[]> {
    return Promise.all(images.map(image => this.save(image, options, vaultId)))
  }
}
