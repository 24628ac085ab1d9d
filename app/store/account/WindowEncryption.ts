/** Seals what the window itself keeps of an encrypted vault. */
export interface EditSeal {
  seal(edit: object): string
  open(sealedText: string): object
}

/** What the floors below ask of the account's keys. */
export interface WindowEncryption {
  /** Null unless the keys are unlocked. */
  readonly editSeal: EditSeal | null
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
