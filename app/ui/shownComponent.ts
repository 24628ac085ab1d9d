import { defineAsyncComponent, markRaw, type AsyncComponentLoader, type Component } from 'vue'
import LoadFailure from './LoadFailure.vue'

/** Fetches a component's code when it is first shown. */
export type ComponentLoader = () => Promise<unknown>

export type Listeners = Record<string, (...values: never[]) => unknown>

/** What a caller hands to the services that show a component of its choice. */
export interface ShownContent {
  component: Component | ComponentLoader
  /** The component's properties. */
  bind?: Record<string, unknown>
  /** Listeners on the component's events. */
  on?: Listeners
}

const loaded = new WeakMap<ComponentLoader, Component>()
const answers = new WeakMap<ComponentLoader, Promise<unknown>>()

/** Without arguments it can only be a loader: a component written as a function takes its properties. */
export function isLoader(component: ShownContent['component']): component is ComponentLoader {
  return typeof component === 'function' && component.length === 0 && !('props' in component)
}

/** All wait for the same answer: asked a second time, the browser gives the code before its styles are there. */
function load(loader: ComponentLoader): Promise<unknown> {
  const known = answers.get(loader)
  if (known) return known
  const answer = loader()
  answers.set(loader, answer)
  answer.catch(() => answers.delete(loader))
  return answer
}

/** A loader yields the same component each time, so that a second opening shows it at once. */
export function resolveComponent(component: ShownContent['component']): Component {
  if (!isLoader(component)) return markRaw(component)

  const known = loaded.get(component)
  if (known) return known

  const loader = (() => load(component)) as AsyncComponentLoader<Component>
  const resolved: Component = markRaw(defineAsyncComponent({ loader, errorComponent: LoadFailure }))
  loaded.set(component, resolved)
  return resolved
}

/** Resolves when the component can be drawn, or tells by itself that it cannot. */
export async function whenLoaded(loader: ComponentLoader): Promise<void> {
  await load(loader).catch(() => {})
}

/** For what must be there in the very moment of a key press: it is fetched now, and later shown without any wait. */
export async function preloadComponent(loader: ComponentLoader): Promise<void> {
  const answer = (await load(loader)) as Component & { default?: Component }
  if (!loaded.has(loader)) loaded.set(loader, markRaw(answer.default ?? answer))
}
