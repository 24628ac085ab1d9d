import type { CapturedPage } from '../../bridge/HostEvents'

/** What the window asks of its editor. */
export interface CaptureInput {
  html(): string
  asPage(): CapturedPage
  insertTask(): void
  focus(): void
  clear(): void
}
