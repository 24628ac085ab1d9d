import type { CloudEntity } from '@/shared/bus/requests/cloud'
import { AuthService, CloudEntityService, CloudHttp, isAccepted, UserService } from '@/shared/cloud'
import { createHostFetch, fetchThroughHost } from '@/shared/outside/fetchThroughHost'
import type { NlpService } from '@/shared/quickAdd'
import type { CloudContext } from './CloudContext'
import { CloudLoader } from './entities/CloudLoader'
import { ImagesService } from './entities/ImagesService'
import { IntegrationsService } from './entities/IntegrationsService'
import { createNlpService } from './nlp/createNlpService'
import { GithubCloudService } from './github/GithubCloudService'
import { GoogleCalendarService } from './GoogleCalendarService'
import { StoredCredentials } from './StoredCredentials'
import { WebsocketsService } from './WebsocketsService'
import { JiraCloudService } from './jira/JiraCloudService'
import { JiraTransport } from './jira/JiraTransport'

/** Everything that speaks to the backend. */
export class CloudService {
  readonly credentials: StoredCredentials
  readonly http: CloudHttp
  readonly Auth: AuthService
  readonly Jira: JiraCloudService
  readonly Loader: CloudLoader
  readonly NLP: NlpService
  readonly Github: GithubCloudService
  readonly GoogleCalendar: GoogleCalendarService
  readonly Websockets: WebsocketsService
  private readonly entities: Map<string, CloudEntityService>

  constructor(readonly context: CloudContext) {
    const { clientId } = context.$config
    this.credentials = new StoredCredentials(context, () => this.Auth)
    const http = (this.http = new CloudHttp(context.$config, this.credentials))
    this.Auth = new AuthService(http)
    this.Jira = new JiraCloudService(new JiraTransport(context, this.credentials), http)
    this.Loader = new CloudLoader(http)
    this.NLP = createNlpService(context, http)
    const sendOnce = context.$config.platform === 'desktop' ? createHostFetch(context) : undefined
    this.Github = new GithubCloudService(context.$config, this.credentials, url => this.askTime(url), sendOnce)
    this.GoogleCalendar = new GoogleCalendarService(http)
    this.Websockets = new WebsocketsService(context, this.credentials)

    const plain = (word: string) => new CloudEntityService(http, word, clientId)
    const entities: Record<Exclude<CloudEntity, 'loader'>, CloudEntityService> = {
      documents: plain('documents'),
      tasks: plain('tasks'),
      projects: plain('projects'),
      taskLists: plain('tasklists'),
      events: plain('events'),
      views: plain('views'),
      versions: plain('versions'),
      integrations: new IntegrationsService(http, 'integrations', clientId),
      images: new ImagesService(http, 'images', clientId),
      vaults: plain('vaults'),
      user: new UserService(http, 'user', clientId),
      'app-settings': plain('app-settings'),
      'recovery-keys': plain('recovery-keys'),
    }
    this.entities = new Map(Object.entries(entities))
  }

  resolveService(entity: string): CloudEntityService | undefined {
    return this.entities.get(entity)
  }

  async isOnline(): Promise<boolean> {
    return isAccepted(await this.http.askHealth())
  }

  /** The host can ask the server itself. In a browser the backend tells the time. */
  private async askTime(url: string): Promise<number | undefined> {
    if (this.context.$config.platform !== 'desktop') return (await this.http.askHealth()).date
    const { headers } = await fetchThroughHost(this.context, { url, method: 'HEAD', timeout: 5000 })
    return Date.parse(headers['date'] ?? '') || undefined
  }
}
