import type { User } from '@/shared/records'
import { sealOnDevice } from '../sealing/DeviceSealing'
import { ConfigRepository } from './ConfigRepository'

/** The account that is signed in on this device. */
export class UsersIndexedDB extends ConfigRepository<User> {
  override readonly tableName = 'users'
  override entity = 'user'
  override readonly essentialFields = ['email']
  override encryption = sealOnDevice(this.context, 'credentials')
}
