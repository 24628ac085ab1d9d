import { watch } from 'vue'
import type { AppServices } from '@/services'
import { useUserStore } from '@/store'
import { EncryptionService } from './EncryptionService'

/** After the onboarding, one of whose steps is here. */
export function installEncryption(services: AppServices, startWorker: () => void): void {
  const encryption = new EncryptionService(services, startWorker)
  services.encryption = encryption
  // An account's vaults can be read without a backend too.
  services.events.on('encryption:passphrase', () => void encryption.askForPassphrase())
  if (!services.cloudService.isOffered) return

  services.router.addRoute('auth-index', {
    path: 'encryption',
    name: 'auth-index-encryption',
    component: () => import('./enable/EncryptionStep.vue'),
  })
  // The stores are there when the window has been put together.
  queueMicrotask(() =>
    watch(
      () => useUserStore().user?.id,
      (_id, formerId) => formerId && void encryption.forget(formerId),
    ),
  )
}
