import { useOnboardingStore, type NewVaultConfig } from '@/store'

/** The choices for a vault that is about to be made. */
export class OnboardingUtils {
  setNewVaultName = (name: NewVaultConfig['name']) => this.update({ name })
  setNewVaultColor = (color: NewVaultConfig['color']) => this.update({ color })
  setNewVaultPath = (filepath: NewVaultConfig['filepath']) => this.update({ filepath })
  setNewVaultOpenExisting = (openExisting: NewVaultConfig['openExisting']) => this.update({ openExisting })
  setNewVaultType = (type: NewVaultConfig['type']) => this.update({ type })
  setNewVaultICSUrl = (ICSUrl: NewVaultConfig['ICSUrl']) => this.update({ ICSUrl })
  setAppleCalendarAccess = (appleCalendarAccess: NewVaultConfig['appleCalendarAccess']) =>
    this.update({ appleCalendarAccess })

  clearNewVault(): void {
    useOnboardingStore().clear()
  }

  private update(choice: Partial<NewVaultConfig>): void {
    useOnboardingStore().update(choice)
  }
}
