import type { AppServices } from '@/services'
import { ServiceKey } from '@/shared/constants'

/** The database answers late or never: whoever asked may have turned to something else, and reads it in a toast. */
export function tellFailure({ serviceRegistry }: Pick<AppServices, 'serviceRegistry'>, message: string): void {
  serviceRegistry.emit(ServiceKey.TOAST, 'message', { message })
}
