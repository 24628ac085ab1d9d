import { pick } from 'lodash-es'
import { z } from 'zod'
import { sharingLink } from '@/shared/cloud/sharing'
import type { Backend } from '../Backend'
import { forAnybody } from '../http/guardRoutes'
import { awaitRoom } from '../http/heldAnswers'
import { read, Refusal } from '../http/Refusal'
import { sendImage } from '../records/sendImage'
import type { Publication, SharedKind } from './Publications'
import type { Attributes } from './publicElements'
import { writeAttributes, type Reference } from './toPublicContent'
import { withoutOrigin } from './withoutOrigin'

const forPictures = { ...forAnybody, preHandler: awaitRoom }
const addressShape = z.object({ sharingUuid: z.string(), id: z.string().default('') })

/** Anybody who has the address of something published can read it, for as long as its record bears that address. */
export function sharingRoutes(backend: Backend): void {
  const { server, settings, records, publications } = backend

  server.get('/api/sharing/documents/:sharingUuid', forAnybody, ({ params }) => {
    const page = findPublished('documents', params)
    const { parts, references, events: remembered } = publications.contentOf(page.sharingUuid)
    const named = (kind: Reference['kind']) => references.flatMap(({ kind: own, name }) => (own === kind ? name : []))
    const documents = publications.linksTo(page, 'documents', named('page'))
    const eventIds = [...new Set(named('event'))]
    const storedEvents = records.findAll(page, 'events', eventIds)
    const rememberedEvents = new Map(remembered?.map(event => [event.id, event]))
    const events = eventIds.flatMap(id => {
      const [known, stored] = [rememberedEvents.get(id), storedEvents.get(id)]
      return (stored ?? (known && stored !== null)) ? { ...known, ...stored, id } : []
    })
    const known = new Set([...documents, ...events].map(({ id }) => id))
    const pages = publications.pagesAt(page, named('pageFile'))
    const images = publications.imagesAt(page, named('imageFile'))

    const attributes: Record<Reference['kind'], (reference: Reference) => Attributes> = {
      page: ({ name, words }) => (known.has(name) ? { id: name, oc: words && `|${words}` } : {}),
      event: ({ name }) => ({ id: known.has(name) ? name : undefined }),
      pageFile: ({ name }) => ({
        href: pages.has(name) ? sharingLink(settings.baseUrl, 'd', pages.get(name)!) : undefined,
      }),
      imageFile: ({ name }) => ({ id: images.get(name) }),
    }
    const written = references.map(reference => writeAttributes(attributes[reference.kind](reference)))
    return {
      ...page.link,
      content: parts.map((part, index) => part + (written[index] ?? '')).join(''),
      documents,
      events: events.map(event => pick(event, 'id', 'summary', 'start', 'end')),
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

  server.get('/api/images/sharing/:sharingUuid/:id', forPictures, ({ params }, reply) => {
    const page = findPublished('documents', params)
    const { id } = read(addressShape, params)
    if (!publications.picturesOf(page).has(id)) throw new Refusal(404, 'not published')
    return sendImage(backend, page, id, reply, { change: withoutOrigin })
  })

  function findPublished(kind: SharedKind, params: unknown): Publication {
    const publication = publications.find(kind, read(addressShape, params).sharingUuid)
    if (!publication) throw new Refusal(404, 'not published')
    return publication
  }
}
