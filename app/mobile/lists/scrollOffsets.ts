/** How far each list was scrolled, by the path of its screen, and each page, by its id. */
export const scrollOffsets = new Map<string, number>()
