/** How far each list was scrolled, by the path of its screen. */
export const scrollOffsets = new Map<string, number>()
