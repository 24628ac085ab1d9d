import type { AppServices } from '@/services'
import { namedModals } from '@/ui/namedScreens'

/** It is closed by that name once somebody has signed in. */
const SIGN_IN = 'log-in'

export function askToSignIn({ modalStack }: Pick<AppServices, 'modalStack'>): void {
  if (!modalStack.isOpen(SIGN_IN)) void modalStack.show({ name: SIGN_IN, component: namedModals.LogInModal })
}
