import { watch, type Ref } from 'vue'

/** Resolves as soon as the value is true. */
export function whenTrue(value: Readonly<Ref<boolean>>): Promise<void> {
  if (value.value) return Promise.resolve()
  return new Promise(resolve => {
    const stop = watch(value, isTrue => {
      if (!isTrue) return
      stop()
      resolve()
    })
  })
}
