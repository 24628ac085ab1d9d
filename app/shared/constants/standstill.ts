/** The device's setting that the window did not answer when it was ended. */
export const stoodStillKey = 'stoodStill'
