import { isEqual } from 'lodash-es'
import { findInPage } from '@/shared/pageHtml/findInPage'
import type { Document, PostprocessingMap } from '@/shared/records'
import { useDocumentStore, useTasksStore } from '@/store'
import { EntityController } from '../EntityController'
import { tasksById } from '../task/taskElements'
import type { PageContentChange } from '../task/TaskEntityService'
import { occurrencesFromExceptions } from './recurringExceptions'

/** A page, or as much of it as somebody saved. */
export type PageFields = Partial<Document> & { id: string }

const nothing: Partial<PostprocessingMap> = {
  tasks: [],
  fullTasks: {},
  jiraIssues: [],
  linearIssues: [],
  githubLinks: [],
  events: [],
  links: [],
  addresses: [],
  labels: [],
  images: [],
}

/** Reads out of a page's content what the rest of the window knows of it: tasks, labels, links, events, images. */
export abstract class PageContentService extends EntityController<Document> {
  private readonly archivedContents = new WeakMap<Document, Partial<PostprocessingMap>>()

  protected get store() {
    return useDocumentStore()
  }

  getPostprocessingMap(pageId: string): Partial<PostprocessingMap> {
    return this.store.postprocessingMap(pageId)
  }

  /**
   * What a page holds, for lists that are filtered by it. Tasks and labels of archived pages count nowhere else, so the
   * rest of the window does not know them.
   */
  contentForFilters(page: Document): Partial<PostprocessingMap> {
    if (!page.archived) return this.getPostprocessingMap(page.id)
    const known = this.archivedContents.get(page)
    if (known || !isReadable(page)) return known ?? nothing
    // What is answered has only the fields that differ from the known ones.
    const fields = this.processPageToMap(page)
    const read = { ...nothing, ...this.getPostprocessingMap(page.id), ...fields }
    this.archivedContents.set(page, read)
    return read
  }

  /** The database has read the pages whose texts are not here. */
  processPageToMap(page: PageFields): Partial<PostprocessingMap> {
    const current = this.getPostprocessingMap(page.id)
    const found = page.content === undefined && page.found ? page.found : findInPage(page)
    const fullTasks = tasksById(found.tasks)
    const { events, labels } = found
    const map: Partial<PostprocessingMap> = { tasks: Object.keys(fullTasks), fullTasks, events, labels }
    // A list with the same ids stays the same array, so that screens that show it are not drawn again.
    for (const field of ['jiraIssues', 'linearIssues', 'githubLinks', 'links', 'addresses', 'images'] as const) {
      if (!isEqual(current[field], found[field])) map[field] = found[field]
    }
    return map
  }

  /** Brings tasks, labels and events in line with the content of one page or of some. */
  postprocess(pages: PageFields | readonly PageFields[]): void {
    for (const page of readable(pages)) this.postprocessing({ ...this.byId(page.id), ...page })
  }

  /** The same for many pages at once. One that can't be read leaves the others alone. */
  postprocessBatch(pages: PageFields | readonly PageFields[]): void {
    this.postprocessingBatch(readable(pages))

    const exceptions = asArray(pages).flatMap(page => occurrencesFromExceptions(this.context, page))
    if (exceptions.length) useTasksStore().mutations.batchUpdate(exceptions)
  }

  getBacklinks(pageId: string): Document[] {
    return this.store.backlinks(pageId)
  }

  getLinks(pageId: string): Document[] {
    return this.store.links(pageId)
  }

  getGithubLinks(pageId: string): unknown[] {
    const { github } = this.context.entities
    return (this.getPostprocessingMap(pageId).githubLinks ?? []).map(id => github.getById(id))
  }

  getJiraLinks(pageId: string): unknown[] {
    const { jira } = this.context.entities
    return (this.getPostprocessingMap(pageId).jiraIssues ?? []).map(key => jira.getByKey(key))
  }

  getLinearLinks(pageId: string): unknown[] {
    const { linear } = this.context.entities
    return (this.getPostprocessingMap(pageId).linearIssues ?? []).map(id => linear.getIssueById(id))
  }

  hasLinks(pageId: string): boolean {
    const { links, githubLinks, jiraIssues, linearIssues } = this.getPostprocessingMap(pageId)
    const linked = [links, githubLinks, jiraIssues, linearIssues].some(ids => ids?.length)
    return linked || this.getBacklinks(pageId).length > 0
  }

  private postprocessing(page: PageFields): void {
    const change = this.readChange(page)
    this.store.updatePostprocessingMap({ pageId: page.id, data: change.data })
    const { entities } = this.context
    entities.label.updateEntity(page.id, change.oldData.labels ?? [], change.data.labels ?? [], 'pages')
    entities.task.postprocessTasks(change, page)
  }

  private postprocessingBatch(pages: readonly PageFields[]): void {
    const changes = pages.flatMap(page => {
      try {
        return [{ page, change: this.readChange(page) }]
      } catch (error) {
        console.error(`The content of page ${page.id} could not be read`, error)
        return []
      }
    })
    if (!changes.length) return

    this.store.updatePostprocessingMapBatch(changes.map(({ change: { pageId, data } }) => ({ pageId, data })))
    const { entities } = this.context
    const labels = changes.map(({ change: { pageId, oldData, data } }) => ({
      id: pageId,
      oldLabels: oldData.labels ?? [],
      newLabels: data.labels ?? [],
    }))
    entities.label.updateEntityBatch(labels, 'pages')
    entities.task.postprocessTasksBatch(changes)
  }

  /** What stands on an archived page does not count. */
  private readChange(page: PageFields): PageContentChange {
    const oldData = { ...this.getPostprocessingMap(page.id) }
    const data = this.byId(page.id)?.archived ? nothing : this.processPageToMap(page)
    return { pageId: page.id, oldData, data }
  }
}

function asArray(pages: PageFields | readonly PageFields[]): readonly PageFields[] {
  return Array.isArray(pages) ? (pages as readonly PageFields[]) : [pages as PageFields]
}

function readable(pages: PageFields | readonly PageFields[]): PageFields[] {
  return asArray(pages).filter(page => page?.id && isReadable(page))
}

function isReadable({ content, found }: PageFields): boolean {
  return Boolean(content ?? found)
}
