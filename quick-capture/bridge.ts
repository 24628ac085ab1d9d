import type { QuickCaptureBridge } from '../bridge/QuickCaptureBridge'

/** The host has put it there before this page began. */
declare const quickCaptureBridge: QuickCaptureBridge

export const bridge = quickCaptureBridge
export const cmdOrCtrl = bridge.isMac() ? '⌘' : 'Ctrl'
