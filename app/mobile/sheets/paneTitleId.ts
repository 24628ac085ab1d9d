import type { InjectionKey } from 'vue'

/** The id for the title of a sheet, which names the sheet for screen readers. */
export const paneTitleId: InjectionKey<string> = Symbol('paneTitleId')
