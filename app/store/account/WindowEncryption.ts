/** Encrypts the unsaved changes that the window keeps of an encrypted vault (see `UnsavedEdits`). */
export interface EditSeal {
  seal(edit: object): string
  open(sealedText: string): object
}

/** What stores and services need to know of the account's keys. `app/encryption` provides it. */
export interface WindowEncryption {
  /** Null unless the keys are unlocked. */
  readonly editSeal: EditSeal | null
  /** Whether the open vault shows nothing because the passphrase has not been given. Reactive. */
  readonly isVaultLocked: boolean
  isEncryptionEnabled(): boolean
  isEncryptionUnlocked(): Promise<boolean>
  restoreKeyFromSession(): Promise<boolean>
  openPassphraseModal(onSuccess?: () => void, onClosed?: () => void): void
}

declare module '@/services' {
  interface AppServices {
    encryption: WindowEncryption
  }
}
