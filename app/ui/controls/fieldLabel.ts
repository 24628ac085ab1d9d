import { inject, provide, type InjectionKey } from 'vue'

const labelKey: InjectionKey<() => string> = Symbol('label of a field')

/** The words that a line shows beside its control belong to the control's name. */
export function labelField(label: () => string): void {
  provide(labelKey, label)
}

export function useFieldLabel(): () => string {
  return inject(labelKey, () => '')
}
