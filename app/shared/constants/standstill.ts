/** The device's setting that the window did not answer when it was ended. */
export const stoodStillKey = 'stoodStill'

/** In a browser a cache of this name says the same: threads without a window can make one. */
export const standstillNote = 'stood-still'

/** The answer of a window that is asked whether it stands still. */
export interface StandstillMessage {
  isVisible: boolean
}
