/** Seals what the window itself keeps of an encrypted vault. */
export interface EditSeal {
  seal(edit: object): string
  open(sealedText: string): object
}

/** What the floors below ask of the account's keys. */
export interface WindowEncryption {
  /** Null unless the keys are unlocked. */
  readonly editSeal: EditSeal | null
  /** The open vault shows nothing, since the person has not given the passphrase. Reactive. */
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
