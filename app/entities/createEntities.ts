import type { AppServices } from '@/services'
import { AssistantEntityService } from './assistant/AssistantEntityService'
import { AutoUpdaterService } from './autoUpdater/AutoUpdaterService'
import { AppleCalendarEntityService } from './appleCalendar/AppleCalendarEntityService'
import { EventEntityService } from './event/EventEntityService'
import { FolderEntityService } from './folder/FolderEntityService'
import { GithubEntityService } from './github/GithubEntityService'
import { GoogleCalendarEntityService } from './googleCalendar/GoogleCalendarEntityService'
import { IcsIntegrationEntityService } from './icsIntegration/IcsIntegrationEntityService'
import { LabelEntityService } from './label/LabelEntityService'
import { LinearEntityService } from './linear/LinearEntityService'
import { MyDayEntityService } from './myDay/MyDayEntityService'
import { PageEntityService } from './page/PageEntityService'
import { ProjectEntityService } from './project/ProjectEntityService'
import { TabEntityService } from './tab/TabEntityService'
import { TaskEntityService } from './task/TaskEntityService'
import { VaultEntityService } from './vault/VaultEntityService'
import { VersionEntityService } from './version/VersionEntityService'
import { ViewEntityService } from './view/ViewEntityService'
import { JiraEntityService } from './jira/JiraEntityService'

declare module '@/services' {
  interface AppServices {
    entities: Entities
  }
}

/**
 * One service for each kind of record. They reach each other through `context.entities`, so it does not matter which is
 * made first.
 */
export function createEntities(context: AppServices) {
  return {
    page: new PageEntityService(context),
    task: new TaskEntityService(context),
    label: new LabelEntityService(context),
    event: new EventEntityService(context),
    icsIntegration: new IcsIntegrationEntityService(context),
    appleCalendar: new AppleCalendarEntityService(context),
    github: new GithubEntityService(context),
    googleCalendar: new GoogleCalendarEntityService(context),
    jira: new JiraEntityService(context),
    linear: new LinearEntityService(context),
    vault: new VaultEntityService(context),
    tab: new TabEntityService(),
    view: new ViewEntityService(context),
    version: new VersionEntityService(context),
    myDay: new MyDayEntityService(context),
    project: new ProjectEntityService(context),
    folder: new FolderEntityService(context),
    assistant: new AssistantEntityService(context),
    autoUpdater: new AutoUpdaterService(context),
  }
}

export type Entities = ReturnType<typeof createEntities>
