/*
 * Describes, table by table, how the rows of one vault take part in the sync. An entry begins with
 * the shared base, is extended by the steps for arriving rows where its table has them, and then
 * names the fields that stay here and the hooks to be called. The two filters at the end get a
 * local change together with its changed fields and answer whether it is sent, which keeps back
 * what another device fetches for itself.
 */
import type { CloudEntity } from '@/shared/bus/requests/cloud'
import { IntegrationType } from '@/shared/constants'
import { ChangeType } from '@/shared/records'
import type { BaseIndexedDB } from '../../base/BaseIndexedDB'
import type { WorkerContext } from '../../context'
import { hasSealedSecret } from '../../sealing/DeviceSecrets'
import { CloudWrapper } from '../protocol/CloudWrapper'
import { folderSteps, imageSteps, pageSteps, versionSteps } from '../pull/arrivalSteps'
import { attachImageBytes, dropSentBytes } from './imageChanges'
import { asSynced, type LocalChange, type SyncableService } from './SyncableService'

/**
 * Hex digits in groups of 8, 4, 4, 4 and 12, in either case. The digits that name the uuid's
 * version are not looked at.
 */
const uuid = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i

/** Folders come before what lies in them, and pages before their images and versions. */
export function vaultSyncableServices(context: WorkerContext, vaultId: string): SyncableService[] {
  const { Projects, Documents, Tasks, Integrations, Views, Events, Images, Versions } = context.$deviceService

  // Spread first in an entry, so a key of the same name further down would win. Since the tables
  // are marked as encryptable, isSealed and openRecords look into their rows.
  function describe<Row extends { id: string }>(eventName: string, entity: CloudEntity, table: BaseIndexedDB<Row>) {
    return {
      eventName,
      tableName: table.tableName,
      service: new CloudWrapper(context, entity),
      indexedDB: asSynced(table),
      isEncryptableInProtocol: true,
    }
  }

  // Goes through the integrations one after another. A failed cleanup is logged and does not stop
  // the next; only a failure to list them reaches the caller.
  async function cleanUpIntegrations(ids: string[]): Promise<void> {
    for (const integration of await Integrations.listByIds(vaultId, ids)) {
      await Integrations.afterDeleteCleanUp(vaultId, integration).catch((error: unknown) => {
        console.error('could not execute after delete cleanup on integration', integration.id, integration.type, error)
      })
    }
  }

  return [
    {
      ...describe('project', 'projects', Projects),
      ...folderSteps,
      ownFields: ['status', 'expanded'],
      parentField: 'parentId',
    },
    {
      ...describe('document', 'documents', Documents),
      ...pageSteps,
      ownFields: ['status'],
      quietFields: ['sequence'],
      keepsRows: true,
      parentField: 'projectId',
      onRemoteFetch: pageIds => Images.placeAgain(vaultId, pageIds),
    },
    describe('task', 'tasks', Tasks),
    {
      ...describe('integration', 'integrations', Integrations),
      // Each device fetches the items itself. With another device's time it would skip changes, and with its status
      // hide a failure.
      ownFields: ['lastRunTimestamp', 'status', 'authStatus', 'failure'],
      filter: isIntegrationSent,
      onRemoteDelete: cleanUpIntegrations,
    },
    { ...describe('view', 'views', Views), ownFields: ['editing'], quietFields: ['filters'] },
    {
      ...describe('event', 'events', Events),
      keepsRows: true,
      joinedTexts: { summary: ' / ', location: ' / ', description: '\n\n' },
      filter: isEventSent,
    },
    {
      ...describe('image', 'images', Images),
      ...imageSteps,
      ownFields: ['size'],
      staysOpen: image => Images.sealing.isOnSharedPage(vaultId, image),
      filter: change => attachImageBytes(context, vaultId, change),
      onComplete: change => dropSentBytes(context, vaultId, change),
    },
    { ...describe('version', 'versions', Versions), ...versionSteps },
  ]
}

/** The system's own calendar belongs to one device. */
function isIntegrationSent({ type, obj, fields }: LocalChange): boolean {
  if (obj?.['type'] === IntegrationType.APPLE_CALENDAR) return false
  // Without the key ring the token cannot be read here. Other devices keep theirs.
  if (obj && hasSealedSecret({ data: obj['data'] })) return false
  // Creations and deletions pass whatever their fields. An update with the fields ['name'] stays
  // here, while ['name', 'data'] is sent. For an edited record that was sealed, readEdits adds
  // 'encryptedData', so it passes too.
  return type !== ChangeType.UPDATE || fields.some(field => field === 'data' || field === 'encryptedData')
}

/** Each device reads subscribed calendars for itself. */
function isEventSent({ type, key, obj, fields }: LocalChange): boolean {
  // Without the record only its key can tell where it came from: one in the form of a uuid is
  // sent, another is not.
  if (!obj) return uuid.test(key)
  // The joined text equals 'sendUpdates' only if nothing else has changed. ['sendUpdates',
  // 'summary'] becomes 'sendUpdates,summary' and is sent.
  const isOnlyReset = type === ChangeType.UPDATE && obj['sendUpdates'] === false && fields.join() === 'sendUpdates'
  return !isOnlyReset && obj['integrationType'] !== IntegrationType.ICS_CALENDAR
}
