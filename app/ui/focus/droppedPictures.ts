/** The drops of which a page has taken the pictures. What else was dropped with them is imported. */
export const droppedPictures = new WeakSet<Event>()
