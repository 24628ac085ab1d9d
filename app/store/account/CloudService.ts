import type { AppServices } from '@/services'
import { AuthService, CloudHttp, UserService } from '@/shared/cloud'
import { CloudOperation, ServiceKey } from '@/shared/constants'
import { useUserStore } from './useUserStore'

declare module '@/services' {
  interface AppServices {
    cloudService: CloudService
  }
}

/**
 * The requests that the window itself makes to the backend, for signing in and for the account. Records are sent by the
 * cloud worker.
 */
export class CloudService {
  readonly http: CloudHttp
  readonly Auth: AuthService
  readonly User: UserService

  constructor(private readonly services: Pick<AppServices, 'config' | 'serviceRegistry'>) {
    this.http = new CloudHttp(services.config, {
      current: () => Promise.resolve(useUserStore().credentials?.accessToken ?? null),
      renew: refused => this.renew(refused),
    })
    this.Auth = new AuthService(this.http)
    this.User = new UserService(this.http, 'user', services.config.clientId)
  }

  /** Whether there can be accounts: they need a backend. */
  get isOffered(): boolean {
    return Boolean(this.services.config.baseUrl)
  }

  private async renew(refused: string): Promise<string | null> {
    const { user, credentials } = useUserStore()
    if (!user || !credentials) return null
    const payload = { userId: user.id, credentials }
    const renewed = await this.services.serviceRegistry.invoke(
      ServiceKey.CLOUD,
      CloudOperation.REFRESH_CREDENTIALS,
      payload,
    )
    return renewed?.accessToken && renewed.accessToken !== refused ? renewed.accessToken : null
  }
}
