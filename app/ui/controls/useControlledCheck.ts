import { nextTick } from 'vue'

/**
 * The browser turns a clicked check box over by itself. This puts it back to what its owner shows, once the owner
 * had the chance to follow the click.
 */
export function useControlledCheck(value: () => boolean): (target: EventTarget | null) => void {
  return target => {
    void nextTick(() => {
      if (target instanceof HTMLInputElement) target.checked = value()
    })
  }
}
