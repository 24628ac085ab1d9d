import { inject, type InjectionKey } from 'vue'

export type CloseModal = () => Promise<void>

export const closeModalKey: InjectionKey<CloseModal> = Symbol('close modal')

/** Closes the modal around a component. */
export function useCloseModal(): CloseModal {
  return inject(closeModalKey, () => Promise.resolve())
}
