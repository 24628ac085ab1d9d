/** Encrypts the unsaved changes that the window keeps of an encrypted vault (see `UnsavedEdits`). */
export interface EditSeal {
  seal(edit: object): string
  open(sealedText: string): object
}

/** What stores and services need to know of the account's keys. `app/encryption` provides it. */
export interface WindowEncryption {
  /** Null unless the keys are unlocked. */
  readonly editSeal: EditSeal | null
  /** Whether the cloud vaults wait for the passphrase. What is typed in an open page is kept until then. Reactive. */
  readonly isLocked: boolean
  /** Whether the open vault shows nothing because the passphrase has not been given. Reactive. */
  readonly isVaultLocked: boolean
  isEncryptionEnabled(): boolean
  isEncryptionUnlocked(): Promise<boolean>
  restoreKeyFromSession(): Promise<boolean>
  /** Makes one and hands its file to the person. */
  createRecoveryKey(): Promise<void>
  /** Asks for the passphrase above whatever is open. False if it was not given, for work that needs the keys. */
  unlockFirst(): Promise<boolean>
  openPassphraseModal(onSuccess?: () => void, onClosed?: () => void): void
}

declare module '@/services' {
  interface AppServices {
    encryption: WindowEncryption
  }
}
