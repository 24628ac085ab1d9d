import type { Handlers } from '@/shared/bus'
import type { CloudRequests } from '@/shared/bus/requests/cloud'
import type { CloudEntityService } from '@/shared/cloud'
import { lostPath } from '@/shared/cloud/contract'
import type { CloudService } from './CloudService'
import { createLinearOperations } from './linear/createLinearOperations'

export type CloudOperations = Omit<Handlers<CloudRequests>, 'cloud intialize'>

export function createOperations(cloud: CloudService): CloudOperations {
  const { GoogleCalendar, Loader, Websockets } = cloud

  /** Answers with nothing for a kind of record that the cloud does not have. */
  function withService<Reply>(entity: string, call: (service: CloudEntityService) => Reply): Reply {
    const service = cloud.resolveService(entity)
    return service ? call(service) : ({} as Reply)
  }

  return {
    'cloud is online': () => cloud.isOnline(),
    'cloud quickadd': ({ data, ts }) => cloud.NLP.quickAdd(data, new Date(ts ?? Date.now())),
    'cloud refresh credentials': async ({ credentials }) => {
      await cloud.credentials.renew(credentials.accessToken ?? '')
      return (await cloud.credentials.read()) ?? credentials
    },

    'cloud retrieve': ({ entity, payload: { id = '', vaultId, dataStamp } }) =>
      withService(entity, service => service.retrieve(id, vaultId, dataStamp)),
    'cloud list': ({ entity, payload: { vaultId, timestamp } }) =>
      withService(entity, service => service.list(vaultId, timestamp)),
    'cloud list delete changes': ({ entity, payload: { vaultId, timestamp } }) =>
      withService(entity, service => service.listDeleteChanges(vaultId, timestamp)),
    'cloud initial load': ({ payload }) => Loader.load(payload.vaultId, payload.requestedEntities),
    'cloud initial load delete changes': ({ payload }) =>
      Loader.loadDeleteChanges(payload.vaultId, payload.requestedEntities),
    'cloud save': ({ entity, payload }) =>
      withService(entity, service => service.save(payload.entity, payload.options, payload.vaultId)),
    'cloud save batch': ({ entity, payload: { entities, vaultId, options } }) =>
      withService(entity, service => service.saveBatch(entities, vaultId, options)),
    'cloud delete': ({ entity, payload: { id, vaultId, ...terms } }) =>
      withService(entity, service => service.delete(id, vaultId, terms)),

    'cloud find lost revisions': seen => cloud.http.request('POST', lostPath, { body: seen }),

    'cloud fetch feed': ({ url }) =>
      cloud.http.request('GET', '/api/integrations/ics/proxy', { query: { url }, read: 'bytes' }),

    'github integration request': request => cloud.Github.request(request),

    'google integration connect': connection => GoogleCalendar.connect(connection),
    'google integration get calendars': account => GoogleCalendar.getCalendars(account),
    'google integration get events': query => GoogleCalendar.getEvents(query),
    'google integration save event': ({ event, guests, isNew, ...calendar }) =>
      isNew ? GoogleCalendar.createEvent(calendar, event) : GoogleCalendar.saveEvent(calendar, event, guests),
    'google integration move event': change => GoogleCalendar.moveEvent(change, change.destination, change.eventId),
    'google integration delete event': change => GoogleCalendar.deleteEvent(change, change.eventId),
    'google integration create watch': calendar => GoogleCalendar.createWatch(calendar),

    ...cloud.Jira.operations,
    ...createLinearOperations(cloud.context, cloud.http),

    'cloud websockets intialize': () => Websockets.initialize(),
    'cloud websockets register namespace': ({ vaultId }) => Websockets.registerProtocol(vaultId),
    'cloud websockets disconnect namespace': ({ vaultId }) => Websockets.disconnectProtocol(vaultId),
  }
}
