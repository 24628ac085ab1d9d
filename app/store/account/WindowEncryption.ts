/** What the window asks of the account's keys. Without it nothing is encrypted. */
export interface WindowEncryption {
  isEncryptionEnabled(): boolean
  isEncryptionUnlocked(): Promise<boolean>
  restoreKeyFromSession(): Promise<void>
  openPassphraseModal(onSuccess: () => void): void
}

declare module '@/services' {
  interface AppServices {
    encryption?: WindowEncryption
  }
}
