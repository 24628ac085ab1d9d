import { createApp, h, nextTick, shallowReactive, type Component } from 'vue'
import { installServices, type AppServices } from '@/services'
import { DropdownService } from '../dropdown/DropdownService'

interface Heard {
  event: string
  values: unknown[]
}

/** Puts one control on the page of a test and writes down what it reports. */
export async function mountControl(component: Component, given: Record<string, unknown>, events: string[]) {
  const heard: Heard[] = []
  const props = shallowReactive({ ...given })
  const listeners = Object.fromEntries(
    events.map(event => [
      `on${event.charAt(0).toUpperCase()}${event.slice(1)}`,
      (...values: unknown[]) => heard.push({ event, values }),
    ]),
  )

  const root = document.body.appendChild(document.createElement('div'))
  const app = createApp({ render: () => h(component, { ...props, ...listeners }) })
  const services = { dropdown: new DropdownService() } as AppServices
  installServices(app, services)
  app.mount(root)
  await nextTick()

  return {
    root,
    props,
    services,
    /** What was reported since the last call. */
    heard: () => heard.splice(0),
    unmount: () => {
      app.unmount()
      root.remove()
    },
  }
}

export async function press(target: EventTarget, key: string, modifiers: KeyboardEventInit = {}): Promise<void> {
  target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...modifiers }))
  await nextTick()
}

export async function type(field: HTMLInputElement, text: string): Promise<void> {
  field.value = text
  field.dispatchEvent(new InputEvent('input', { bubbles: true }))
  await nextTick()
}
