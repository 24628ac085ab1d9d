/** What the shell tells, and what its listeners get. */
export interface NativeEvents {
  appUrlOpen: [{ url: string }]
  pause: []
  resume: []
  appStateChange: [{ isActive: boolean }]
  keyboardWillShow: [{ keyboardHeight: number }]
  keyboardDidShow: []
  keyboardWillHide: []
  keyboardDidHide: []
}

export type ImpactStrength = 'light' | 'medium' | 'heavy'

export interface DateQuestion {
  mode: 'date' | 'time'
  /** Where the picker begins; a picked time lies on its day. */
  date: Date
  is24h: boolean
  /** A pattern such as "d/M/yyyy". */
  format: string
}

/** What stands around the phone's screens: the native application, or a browser. */
export interface NativeShell {
  on<Event extends keyof NativeEvents>(event: Event, listener: (...data: NativeEvents[Event]) => void): void
  /** Takes the place of going back, until the answer is called. */
  onBackButton(listener: () => void): () => void
  openBrowser(url: string): Promise<void>
  closeBrowser(): Promise<void>
  hideKeyboard(): Promise<void>
  setScroll(options: { isDisabled: boolean }): void
  setResizeMode(options: { mode: 'none' }): void
  hideSplash(options: { fadeOutDuration: number }): Promise<void>
  setStatusBarColor(options: { color: string }): void
  impact(strength: ImpactStrength): void
  /** Null when the person cancels. */
  pickDate(question: DateQuestion): Promise<Date | null>
  prompt(message: string): Promise<string | null>
  /** Fails when the person cancels. */
  share(request: { title: string; text: string; dialogTitle?: string; url?: string }): Promise<void>
}
