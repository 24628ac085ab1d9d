import multipart from '@fastify/multipart'
import type { FastifyRequest } from 'fastify'
import { z } from 'zod'
import { cloudPicturePath, findCloudPicture } from '@/shared/cloud/cloudPictures'
import { apiRoot, largestUpload } from '@/shared/cloud/contract'
import type { Backend } from '../Backend'
import { read, Refusal } from '../http/Refusal'
import type { StoredRecord } from './Records'
import { requireSealed } from './requireSealed'
import { sendImage } from './sendImage'
import { recordShape, withId } from './shapes'

const root = `${apiRoot}/:vaultId/images`
const withStamp = z.object({ dataStamp: z.string().optional() })

export function imageRoutes(backend: Backend): void {
  const { server, storage, records, live } = backend
  // An encrypted picture comes as text, which is longer.
  server.register(multipart, { limits: { fileSize: 2 * largestUpload, files: 1, fields: 1 } })

  server.get(`${root}/:id`, { config: { takesTokenInQuery: true } }, ({ caller, params, query, headers }, reply) => {
    const { id } = read(withId, params)
    const { dataStamp } = read(withStamp, query)
    // A device would take the bytes of a backup for those that it knows of.
    const isAsAsked = dataStamp === undefined || dataStamp === (records.find(caller, 'images', id)?.['dataStamp'] ?? '')
    if (!isAsAsked) throw new Refusal(404, 'other bytes')
    // Other bytes have another stamp. Only pages of the backend's own address can have the browser forget what it keeps.
    const isKept = Boolean(dataStamp) && headers['sec-fetch-site'] === 'same-origin'
    return sendImage(backend, caller, id, reply, { isKept })
  })

  for (const action of ['create', 'update'] as const) {
    server.post(`${root}/${action}`, async request => {
      const { caller } = request
      const { image, bytes } = await readUpload(request)
      requireSealed(records, caller, [image])
      const { id } = image
      const key = [caller.userId, caller.vaultId, id]

      const written = storage.together(() => {
        // Bytes from a deleted vault with the same id can still be there.
        const isNew = !records.find(caller, 'images', id)
        if (isNew) storage.run('DELETE FROM imageBytes WHERE userId = ? AND vaultId = ? AND id = ?', ...key)
        const hadBytes = storage.one('SELECT 1 FROM imageBytes WHERE userId = ? AND vaultId = ? AND id = ?', ...key)
        const address = cloudPicturePath(caller.vaultId, id)
        if (bytes || hadBytes) image['remoteUri'] = address
        // Its sender does not have the bytes either, which a backup lacks.
        else if (findCloudPicture(String(image['remoteUri']))?.path === address) image['remoteUri'] = null
        const [result] = records[action](caller, 'images', [image])
        if (bytes && result?.revision) storage.run('REPLACE INTO imageBytes VALUES (?, ?, ?, ?)', ...key, bytes)
        return result
      })
      live.announce(caller, 'images')
      return { ...written, remoteUri: image['remoteUri'] }
    })
  }
}

async function readUpload(request: FastifyRequest): Promise<{ image: StoredRecord; bytes?: Buffer }> {
  let bytes: Buffer | undefined
  let image: unknown
  try {
    for await (const part of request.parts()) {
      if (part.type === 'file') bytes = await part.toBuffer()
      else if (part.fieldname === 'imageObject') image = JSON.parse(String(part.value))
    }
  } catch (error) {
    const isTooLarge = error instanceof Error && 'statusCode' in error && error.statusCode === 413
    throw isTooLarge ? error : new Refusal(400, 'expected a form with "image" and "imageObject"')
  }
  return { image: read(recordShape, image), bytes }
}
