import { shallowRef, type ShallowRef } from 'vue'

/**
 * Loads a large library when it is first needed. `get` answers null until then; a component or computed value that
 * called it is updated when the library is there.
 */
export function loadOnDemand<Library>(fetch: () => Promise<Library>) {
  const library: ShallowRef<Library | null> = shallowRef(null)
  let loading: Promise<void> | undefined

  /** Also resolves if loading failed. The formula or code is then shown plainly, and the next call tries again. */
  function load(): Promise<void> {
    return (loading ??= fetch().then(
      loaded => void (library.value = loaded),
      (error: unknown) => {
        loading = undefined
        console.error('A library could not be loaded', error)
      },
    ))
  }

  function get(): Library | null {
    void load()
    return library.value
  }

  return { load, get }
}
