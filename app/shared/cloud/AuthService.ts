import type { CloudResponse } from '../bus/requests/cloud'
import { createSrpClient, createSrpVerifier, type SrpChallenge } from '../srp'
import { isAccepted, type CloudHttp } from './CloudHttp'
import { apiRoot, type LoginProvider, type SessionTokens } from './contract'

export type LoginResponse = CloudResponse<SessionTokens & { error?: string }>

/** Signing in. A password never leaves this device; an address is the same however it is capitalised. */
export class AuthService {
  constructor(private readonly http: CloudHttp) {}

  async register(typedEmail: string, password: string): Promise<LoginResponse> {
    const email = typedEmail.toLowerCase()
    return this.post('register', { email, ...(await createSrpVerifier(email, password)) })
  }

  async login(typedEmail: string, password: string): Promise<LoginResponse> {
    const email = typedEmail.toLowerCase()
    const challenge = await this.post<SrpChallenge & { id: string }>('challenge', { email })
    if (!isAccepted(challenge) || !challenge.data) return { ...challenge, data: null }

    const client = await createSrpClient(email, password)
    return this.post('login', { id: challenge.data.id, ...client.answer(challenge.data) })
  }

  refresh(refreshToken: string): Promise<LoginResponse> {
    return this.post('refresh', { refreshToken })
  }

  logout(refreshToken: string): Promise<CloudResponse> {
    return this.post('logout', { refreshToken })
  }

  /**
   * Has a browser forget the pictures of whoever used it before. Don't wait for it: the answer only comes once the browser
   * has gone through all that it keeps of any site, which can take ten seconds.
   */
  forgetPictures(): Promise<CloudResponse> {
    return this.post('forget', {})
  }

  resetPassword(email: string): Promise<CloudResponse> {
    return this.post('reset', { email: email.toLowerCase() })
  }

  /** Those for which the backend has keys. */
  async providers(): Promise<LoginProvider[]> {
    const response = await this.http.request<LoginProvider[]>('GET', `${apiRoot}/auth/providers`, { token: null })
    return (isAccepted(response) && response.data) || []
  }

  private post<Data>(route: string, body: object): Promise<CloudResponse<Data>> {
    return this.http.request('POST', `${apiRoot}/auth/${route}`, { body, token: null, timeout: 15_000 })
  }
}
