import { useServices } from '@/services'
import type { TrackingProperties } from './TrackingService'
import type { TrackingType } from './vocabulary'

/**
 * For the functions of a component: each call records a usage event first.
 *
 *     const archive = TrackAction('Page', { action: 'Archive' })(() => entities.page.archive(id))
 */
export function TrackAction(type: TrackingType, properties: TrackingProperties) {
  const { tracking } = useServices()
  return <Parameters extends unknown[]>(method: (...parameters: Parameters) => unknown) =>
    (...parameters: Parameters): void => {
      tracking.trackEventV2(type, properties)
      method(...parameters)
    }
}
