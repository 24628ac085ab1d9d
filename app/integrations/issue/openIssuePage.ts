import type { AppServices } from '@/services'
import { TabType } from '@/shared/constants'
import { SharedWork } from '@/shared/timing'
import type { TrackingActionSource } from '@/tracking'

export interface IssuePageRequest {
  issueId: string
  /** The title of the page, if it has to be made. */
  title: string
  source?: TrackingActionSource
  /** The tracker's name. */
  sourceMeta: string
}

/** Keeps an issue from getting two pages when it is clicked twice. */
const beingMade = new SharedWork<string>()

/** Opens the page that is clipped to an issue, and makes it first where there is none. */
export async function openIssuePage(
  services: AppServices,
  request: IssuePageRequest,
  event?: MouseEvent,
): Promise<void> {
  const { entities, tabs, tracking } = services
  const { issueId, source, sourceMeta } = request
  const pageId = await beingMade.run(
    issueId,
    async () =>
      (await entities.page.whenFoundByClipId(issueId))?.id ?? (await createDocumentContent(services, request)),
  )
  if (event) tracking.trackEventV2('Page', { action: 'Open', source, sourceMeta })
  await tabs.openTabWithEvent(tabs.createNewTabObject(pageId, TabType.DOCUMENT), event)
}

async function createDocumentContent({ entities, tracking }: AppServices, request: IssuePageRequest): Promise<string> {
  const { issueId, title, source, sourceMeta } = request
  const { id } = await entities.page.create({ title, content: '<p></p>', clip: issueId, template: false })
  tracking.trackEventV2('Page', { action: 'Add Clip', source, sourceMeta, entityId: id })
  tracking.trackEventV2('Page', { action: 'Create', source, sourceMeta, entityId: id })
  return id
}
