import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { createTurns } from '@/shared/timing/createTurns'
import type { ModelState } from '../../../bridge/DeviceRequests'
import { scopedLogger } from '../../log/scopedLogger'
import { JsonFile } from '../../settings/JsonFile'
import type { ShellWindow } from '../../shell/DesktopShell'
import { BrokenOff, downloadRest } from './downloadRest'
import { ProgressReporter } from './ProgressReporter'

export const ModelType = {
  NeuralChat7bV3_1: 'neural-chat-7b-v3-1.Q5_K_M.gguf',
  OpenChat3_5: 'openchat_3.5.Q5_K_M.gguf',
} as const
export type ModelType = (typeof ModelType)[keyof typeof ModelType]

export interface AssetOptions {
  profile: string
  model: ModelType
  /** Where the models lie. */
  storageUrl: string
  /** To the main window. */
  send: ShellWindow['send']
}

const log = scopedLogger('assistant')

/** Keeps the file of a language model on this machine, and knows how much of it is there. */
export class AssistantAssetManager {
  private readonly store: JsonFile
  private readonly states: Record<string, ModelState | undefined>
  private readonly path: string
  private download: AbortController | null = null
  /** Downloads and removals of the file run one after the other. */
  private readonly inTurn = createTurns()

  constructor(private readonly options: AssetOptions) {
    this.path = join(options.profile, 'models', options.model)
    this.store = new JsonFile(join(options.profile, 'assistant-assets.json'))
    this.states = { ...(this.store.read() as object | null) }
  }

  get state(): ModelState {
    return this.states[`model-state:${this.options.model}`] ?? this.stateFor('not-started')
  }

  /** Joins a download that is running already. */
  fetchModel(): Promise<void> {
    if (this.download) return this.inTurn.settled()
    const download = (this.download = new AbortController())
    return this.inTurn(async () => {
      await this.fetchUntil(download.signal)
      if (this.download === download) this.download = null
    })
  }

  async cancelFetch(): Promise<void> {
    await this.deleteModel()
    this.options.send('fetch-model-end')
  }

  deleteModel(): Promise<void> {
    this.stopDownload()
    this.keep('not-started')
    return this.inTurn(() =>
      rm(this.path, { force: true }).catch(error => log.error('Error deleting model file', error)),
    )
  }

  /** The part of a download that has arrived stays for the next start. */
  async close(): Promise<void> {
    this.stopDownload()
    await this.inTurn.settled()
    await this.store.written()
  }

  private async fetchUntil(signal: AbortSignal): Promise<void> {
    const { storageUrl, model, send } = this.options
    const reporter = new ProgressReporter(report => {
      if (signal.aborted) return
      if (this.state.fetchStatus !== 'in-progress') this.keep('in-progress')
      send('fetch-model-progress', report)
    })
    try {
      if (!storageUrl) throw new Error('No storage of models is set')
      await downloadRest(`${storageUrl}/${model}`, this.path, reporter, signal)
      signal.throwIfAborted()
      this.keep('success')
      send('fetch-model-end')
    } catch (error) {
      if (signal.aborted) return
      log.error('Fetch model', error)
      this.keep(error instanceof BrokenOff ? 'in-progress' : 'error')
      send('fetch-model-error', error instanceof Error ? error.message : 'The download failed')
    }
  }

  private stopDownload(): void {
    this.download?.abort()
    this.download = null
  }

  private keep(fetchStatus: ModelState['fetchStatus']): void {
    this.states[`model-state:${this.options.model}`] = this.stateFor(fetchStatus)
    this.store.write(this.states)
  }

  private stateFor(fetchStatus: ModelState['fetchStatus']): ModelState {
    const state = fetchStatus === 'success' ? 'ready' : 'not-ready'
    const hasFile = fetchStatus === 'success' || fetchStatus === 'in-progress'
    return { model: this.options.model, fetchStatus, state, path: hasFile ? this.path : null }
  }
}
