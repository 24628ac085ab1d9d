/** Keeps the picture of a dragged row off the rows among which it is to be put. */
export const besidePointer = { offsetX: -14, offsetY: -6 }
