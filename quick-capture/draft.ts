import { bridge } from './bridge'
import { captureChoices, CaptureTypes, type CaptureType } from './CaptureTypes'

const KEY = 'quickCaptureDraft'

/** A capture that is not finished. */
interface Draft {
  type: CaptureType
  html: string
}

export function readDraft(): Draft {
  const { type, html } = { ...(bridge.store.get(KEY) as Partial<Draft> | null) }
  return {
    type: captureChoices.find(choice => choice.type === type)?.type ?? CaptureTypes.MY_DAY,
    html: typeof html === 'string' ? html : '',
  }
}

export function writeDraft(draft: Draft | null): void {
  bridge.store.set(KEY, draft)
}
