import { TOLD_TO_ALL, type User } from '@/shared/records'
import type { WorkerContext } from '../context'

/** The account that is signed in on this device. */
export class Account {
  constructor(private readonly context: WorkerContext) {}

  async getUser(): Promise<User | null> {
    return (await this.context.$deviceService.Users.list(''))[0] ?? null
  }

  /** Signs in with new credentials. Null, and nothing stored, when the cloud does not know them. */
  async initializeUser(credentials: NonNullable<User['credentials']>): Promise<User | null> {
    const user = await this.retrieveRemote('initializeUser', { id: credentials.accessToken })
    if (!user) return null

    if (!(await this.getUser())) await this.keepOwnVaults()
    const signedIn = { ...user, credentials }
    await this.context.$deviceService.Users.save('', signedIn)
    await this.context.invoke('store', 'dispatch:auth/initialize', signedIn)
    this.context.emit('cloudService', 'cloud websockets intialize', {})
    return user
  }

  /**
   * If the keys were changed on another device, the stored unlock key no longer fits, and the person must unlock again.
   */
  async checkEncryptionKeys(): Promise<void> {
    try {
      const stored = await this.getUser()
      const remote = stored && (await this.retrieveRemote('checkEncryptionKeys', {}))
      if (!remote?.privateKeys || remote.privateKeys === stored?.privateKeys) return
      // After a backup was put back the account can have another key set. What this device has still needs its own.
      if (remote.keySetId === stored?.keySetId) await this.context.$deviceService.SessionData.clear()
    } catch (error) {
      console.warn('The keys of the account could not be compared', error)
    }
  }

  /**
   * Cloud vaults that are here without an account may be somebody else's. They become vaults of this device, and their
   * owner can put them into the cloud again.
   */
  private async keepOwnVaults(): Promise<void> {
    const { Vaults } = this.context.$deviceService
    for (const { id, type } of await Vaults.list('')) {
      if (type === 'remote') await Vaults.save('', { id, type: 'local' }, { clientId: TOLD_TO_ALL })
    }
  }

  private async retrieveRemote(member: string, payload: object): Promise<User | null> {
    const callerContext = `DatabaseController ${member}`
    const response = await this.context.invoke('cloudService', 'cloud retrieve', {
      entity: 'user',
      payload,
      callerContext,
    })
    return response && 'status' in response && response.status === 200 ? response.data : null
  }
}
