import type { AppServices } from '@/services'
import { DatabaseOperation, FolderType } from '@/shared/constants'
import type { Document } from '@/shared/records'
import { useDocumentStore, type NewPage } from '../document/useDocumentStore'
import { useFolderStore } from '../folder/useFolderStore'

type StarterPage = Partial<Document> & Pick<NewPage, 'id' | 'title' | 'content'>

/** The pages with which a new vault begins. */
export interface StarterPages {
  onboardingWelcomePage(vaultId: string, id: string, taskList: string, integrationsPageId: string): StarterPage
  onboardingIntegrationsPage(vaultId: string, id: string): StarterPage
  onboardingNextStepsPage(vaultId: string, id: string): StarterPage
  onboardingDailyDoc(vaultId: string, welcomePageId: string): StarterPage
  onboardingMobileDailyDoc(vaultId: string): StarterPage
}

declare module '@/services' {
  interface AppServices {
    /** Set by `app/onboarding`, which has the texts. */
    starterPages: StarterPages
  }
}

export async function createOnboarding(services: AppServices, vaultId: string): Promise<void> {
  const { starterPages: templates, entities, config } = services
  if (config.platform === 'mobile') {
    return placeDailyPage(services, vaultId, templates.onboardingMobileDailyDoc(vaultId))
  }

  const folderId = await createFolder()
  const [welcomeId, integrationsId, nextStepsId] = [newId(), newId(), newId()]
  const tasks = [
    'press Enter behind the last word, and write a task of your own; elsewhere, type <code>/task</code> first',
    'on your computer, type a space and “tomorrow at 9” behind the last word, press Enter, and this task has a date',
  ].map(text => entities.task.createFromProperties({ id: newId(), completed: false, text }))
  const taskList = `<ul>${tasks.join('')}</ul>`

  const place = (template: StarterPage, order: number) => placePage({ ...template, order }, vaultId, folderId)
  // In a file, a link names the path of the page that it leads to, so that page is made first. The numbers say in which
  // order the pages are listed.
  await place(templates.onboardingIntegrationsPage(vaultId, integrationsId), 1000)
  await place(templates.onboardingWelcomePage(vaultId, welcomeId, taskList, integrationsId), 500)
  await Promise.all([
    place(templates.onboardingNextStepsPage(vaultId, nextStepsId), 1500),
    placeDailyPage(services, vaultId, templates.onboardingDailyDoc(vaultId, welcomeId)),
  ])
}

function newId(): string {
  return crypto.randomUUID()
}

async function createFolder(): Promise<string> {
  const id = newId()
  await useFolderStore().update({
    id,
    name: 'Get Started with velnor',
    status: 'new',
    type: FolderType.FOLDER,
    sharingUuid: null,
    parentId: null,
    expanded: true,
    order: -10000,
  })
  return id
}

async function placePage(template: StarterPage, vaultId: string, folderId: string): Promise<void> {
  const now = new Date().toISOString()
  const page: NewPage = { createdAt: now, updatedAt: now, ...template, vaultId, projectId: folderId, status: 'new' }
  await useDocumentStore().new(page)
  await useDocumentStore().update(page)
}

/** An existing folder may already hold a page for today, which stays as it is. */
async function placeDailyPage(services: AppServices, vaultId: string, template: StarterPage): Promise<void> {
  const { dailyDoc: day, title, content } = template
  if (!day) return
  const { database } = services.workers
  const query = { dailyDoc: { eq: day } }
  const stored = await database.request(DatabaseOperation.LIST_BY_QUERY, 'documents', vaultId, { query })
  if (Array.isArray(stored) && stored.length > 0) return

  const documents = useDocumentStore()
  documents.dailyDoc({ dailyDoc: day, title })
  const page = documents.byDailyDoc(day)
  if (page?.status === 'new') await documents.update({ id: page.id, title, content, updateId: newId() })
}
