import { PlusIcon, StarIcon } from '@/ui/icons'

export const CaptureTypes = { MY_DAY: 'my_day', PAGE: 'new_page' } as const
export type CaptureType = (typeof CaptureTypes)[keyof typeof CaptureTypes]

/** Where a capture can go. `key` chooses it together with Ctrl or Cmd. */
export const captureChoices = [
  { type: CaptureTypes.MY_DAY, label: 'My Day', icon: StarIcon, key: '1', action: 'Select My Day' },
  { type: CaptureTypes.PAGE, label: 'New Page', icon: PlusIcon, key: '2', action: 'Select Page' },
] as const
