import { pick } from 'lodash-es'
import { z } from 'zod'
import type { Backend } from '../Backend'
import { forAnybody } from '../http/guardRoutes'
import { read, Refusal } from '../http/Refusal'
import { sendImage } from '../records/sendImage'
import type { Publication, SharedKind } from './Publications'

const addressShape = z.object({ sharingUuid: z.string(), id: z.string().default('') })

/** What is published is there for anybody who has its address, as long as the record bears that address. */
export function sharingRoutes(backend: Backend): void {
  const { server, records, publications } = backend

  server.get('/api/sharing/documents/:sharingUuid', forAnybody, ({ params }) => {
    const page = findPublished('documents', params)
    const { parts, pages, events, pictures } = publications.contentOf(page.sharingUuid)
    const documents = publications.linksTo(page, 'documents', pages)
    const published = new Set(documents.map(({ id }) => id))
    const idOf = (id?: string) => (id && published.has(id) ? ` id="${id}"` : '')
    return {
      ...page.link,
      content: parts.map((part, index) => part + idOf(pages[index])).join(''),
      documents,
      events: events
        .flatMap(id => records.find(page, 'events', id) ?? [])
        .map(event => pick(event, 'id', 'summary', 'start', 'end')),
      images: publications.imagesNamed(page, pictures).map(image => pick(image, 'id', 'name', 'ext')),
    }
  })

  server.get('/api/sharing/projects/:sharingUuid', forAnybody, ({ params }) => {
    const folder = findPublished('projects', params)
    return {
      ...folder.link,
      folders: publications.linksIn(folder, 'projects'),
      documents: publications.linksIn(folder, 'documents'),
    }
  })

  server.get('/api/images/sharing/:sharingUuid/:id', forAnybody, ({ params }, reply) => {
    const page = findPublished('documents', params)
    const { id } = read(addressShape, params)
    const { images, pictures } = publications.contentOf(page.sharingUuid)
    const isShown = images.includes(id) || publications.imagesNamed(page, pictures).some(image => image.id === id)
    if (!isShown) throw new Refusal(404, 'not published')
    return sendImage(backend, page, id, reply)
  })

  function findPublished(kind: SharedKind, params: unknown): Publication {
    const publication = publications.find(kind, read(addressShape, params).sharingUuid)
    if (!publication) throw new Refusal(404, 'not published')
    return publication
  }
}
