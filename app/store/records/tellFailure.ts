import type { AppServices } from '@/services'
import { ServiceKey } from '@/shared/constants'

/**
 * Tells the person in a toast: when the database reports a failure, the screen in which the change was made may be
 * closed.
 */
export function tellFailure({ serviceRegistry }: Pick<AppServices, 'serviceRegistry'>, message: string): void {
  serviceRegistry.emit(ServiceKey.TOAST, 'message', { message })
}
