import type { CupertinoSettings } from 'cupertino-pane'
import { shallowReactive } from 'vue'
import type { ShownContent } from '../shownComponent'

declare module '@/services' {
  interface AppServices {
    pane: PaneService
  }
}

export interface PaneRequest extends ShownContent {
  type: 'picker' | 'dropdown' | 'fullscreen'
  /** Laid over the preset of the type. */
  options?: CupertinoSettings & { onShow?: () => void; onBackdropTap?: () => void; onDestroy?: () => void }
  /** Runs once, whatever closed the sheet. */
  onClose?(): void
}

export interface OpenPane extends PaneRequest {
  readonly id: number
}

/** A sheet as it is drawn. */
export interface Sheet {
  close(): Promise<void>
  fit(): void
}

/** The sheets that slide over the screen of a phone, each new one above the others. */
export class PaneService {
  /** The top sheet is the last. */
  readonly components: OpenPane[] = shallowReactive([])
  /** Filled by the container, which draws them. */
  readonly panes = new WeakMap<OpenPane, Sheet>()
  private readonly closing = new WeakMap<OpenPane, Promise<void>>()
  private lastId = 0

  show(request: PaneRequest): void {
    this.components.push({ ...request, id: ++this.lastId })
  }

  /** Resolves when the top sheet has slid away. */
  async hide(): Promise<void> {
    const top = this.components.at(-1)
    if (top) await this.close(top)
  }

  async hideAll(): Promise<void> {
    for (const pane of [...this.components]) await this.close(pane)
  }

  calcFitHeight(): void {
    for (const pane of this.components) this.panes.get(pane)?.fit()
  }

  /** A sheet also reports the dismissal that was asked of it: only the first word counts. */
  remove(pane: OpenPane): void {
    const index = this.components.indexOf(pane)
    if (index === -1) return
    this.components.splice(index, 1)
    pane.options?.onDestroy?.()
    pane.onClose?.()
  }

  private close(pane: OpenPane): Promise<void> {
    const closed =
      this.closing.get(pane) ?? Promise.resolve(this.panes.get(pane)?.close()).then(() => this.remove(pane))
    this.closing.set(pane, closed)
    return closed
  }
}
