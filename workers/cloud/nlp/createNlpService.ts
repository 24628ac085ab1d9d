import { apiRoot, isAccepted, type CloudHttp } from '@/shared/cloud'
import type { DateTimeOptions } from '@/shared/dates'
import { NlpService, type QuickaddParser } from '@/shared/quickAdd'
import type { User } from '@/shared/records'
import type { CloudContext } from '../CloudContext'

/** Milliseconds. A date is wanted while somebody types, so the usual limit would be much too long. */
const BACKEND_TIMEOUT = 4000

export function createNlpService(context: CloudContext, http: CloudHttp): NlpService {
  const read = (path: string) => context.invoke('store', `getters:${path}`, undefined)

  const assistant: QuickaddParser = async question => {
    if (!context.$config.hasDateAssistant) return null
    if (!(await context.invoke('deviceService', 'assistant:isActive', undefined))) return null
    return (await context.invoke('deviceService', 'assistant:quickadd', question)) as object | null
  }

  /** What is written in a local or an encrypted vault is never shown to the backend. */
  const backend: QuickaddParser = async ({ data, ts, options }) => {
    if ((await read('vault/isActiveLocal')) || !(await read('auth/loggedIn'))) return null
    const user = (await read('user/user')) as User | null
    if (!user || user.privateKeys) return null

    const request = { body: { data, ts, ...options }, timeout: BACKEND_TIMEOUT }
    const response = await http.request<object>('POST', `${apiRoot}/magic/quickadd/`, request)
    return isAccepted(response) ? response.data : null
  }

  return new NlpService({
    dateTimeOptions: () => read('appSettings/dateTimeOptions') as Promise<DateTimeOptions | null>,
    parsers: [assistant, backend],
  })
}
