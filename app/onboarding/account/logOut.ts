import type { AppServices } from '@/services'
import { useAuthStore } from '@/store'
import { mayDropCloudVaults } from '@/utilities/unsentChanges/mayDropCloudVaults'

export async function logOut(services: AppServices): Promise<void> {
  services.tracking.trackEventV2('Auth', { action: 'Log Out' })
  if (!(await mayDropCloudVaults(services, { act: 'Log Out', endsSession: true }))) return
  await services.modalStack.hideAll()
  await useAuthStore().logout()
}
