import { pick } from 'lodash-es'
import { z } from 'zod'
import { sharingLink, type SharedFolder, type SharedPage } from '@/shared/cloud/sharing'
import { toAnchor } from '@/shared/pageHtml/headingAnchors'
import { decodePath } from '@/shared/pageHtml/patterns'
import type { Backend } from '../Backend'
import { forAnybody } from '../http/guardRoutes'
import { awaitRoom } from '../http/heldAnswers'
import { read, Refusal } from '../http/Refusal'
import { sendImage } from '../records/sendImage'
import type { Publication, SharedKind } from './Publications'
import type { Attributes } from './publicElements'
import { pictureSizes } from './pictureSizes'
import { sendPublicPage } from './sendPublicPage'
import { writeAttributes, type Reference } from './toPublicContent'
import { withoutOrigin } from './withoutOrigin'
import { writePublicFolder, writePublicPage } from './writePublicPage'

const forPictures = { ...forAnybody, preHandler: awaitRoom }
const addressShape = z.object({ sharingUuid: z.string(), id: z.string().default('') })

/** Anybody who has the address of something published can read it, for as long as its record bears that address. */
export function sharingRoutes(backend: Backend): void {
  const { server, settings, storage, records, publications } = backend
  const sizesOf = pictureSizes(storage)

  server.get('/api/sharing/documents/:sharingUuid', forAnybody, ({ params }) =>
    readPage(findPublished('documents', params)),
  )
  server.get('/api/sharing/projects/:sharingUuid', forAnybody, ({ params }) =>
    readFolder(findPublished('projects', params)),
  )

  // Links between published pages led to "/sharing/" before.
  for (const path of ['/d/:sharingUuid', '/sharing/:sharingUuid']) {
    server.get(path, forAnybody, ({ params }, reply) => {
      const page = find('documents', params)
      const html = page && writePublicPage(readPage(page), sizesOf(page, publications.picturesOf(page)))
      return sendPublicPage(reply, html)
    })
  }
  server.get('/p/:sharingUuid', forAnybody, ({ params }, reply) => {
    const folder = find('projects', params)
    return sendPublicPage(reply, folder && writePublicFolder(readFolder(folder)))
  })

  function readPage(page: Publication): SharedPage {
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
      pageFile: ({ name }) => {
        const sharingUuid = pages.get(name)
        if (sharingUuid) return { href: sharingLink(settings.baseUrl, 'd', sharingUuid) }
        return { href: name.startsWith('#') ? `#${toAnchor(decodePath(name))}` : undefined }
      },
      imageFile: ({ name }) => ({ id: images.get(name) }),
    }
    const written = references.map(reference => writeAttributes(attributes[reference.kind](reference)))
    return {
      ...page.link,
      content: parts.map((part, index) => part + (written[index] ?? '')).join(''),
      documents,
      events: events.map(event => pick(event, 'id', 'summary', 'start', 'end')),
    } as SharedPage
  }

  function readFolder(folder: Publication): SharedFolder {
    return {
      ...folder.link,
      folders: publications.foldersIn(folder),
      documents: publications.pagesIn(folder),
    } as unknown as SharedFolder
  }

  server.get('/api/images/sharing/:sharingUuid/:id', forPictures, ({ params, headers }, reply) => {
    const page = findPublished('documents', params)
    const { id } = read(addressShape, params)
    if (!publications.picturesOf(page).has(id)) throw new Refusal(404, 'not published')
    // Browsers keep it, and ask each time whether it is still public.
    const tag = `"${String(records.find(page, 'images', id)?.['revision'])}"`
    reply.headers({ 'Cache-Control': 'private, no-cache', ETag: tag })
    if (headers['if-none-match']?.includes(tag)) return reply.code(304).send()
    return sendImage(backend, page, id, reply, { change: withoutOrigin })
  })

  function find(kind: SharedKind, params: unknown): Publication | undefined {
    return publications.find(kind, read(addressShape, params).sharingUuid)
  }

  function findPublished(kind: SharedKind, params: unknown): Publication {
    const publication = find(kind, params)
    if (!publication) throw new Refusal(404, 'not published')
    return publication
  }
}
