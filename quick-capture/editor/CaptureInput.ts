import type { CapturedPage } from '../../bridge/HostEvents'

/** What the window asks of its editor. */
export interface CaptureInput {
  /** All that is there, for the draft. */
  html(): string
  asText(): string
  asPage(): CapturedPage
  insertTask(): void
  focus(): void
  clear(): void
}
