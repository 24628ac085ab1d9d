/** Finds the component that draws a row. A list that reuses its rows gives a component to another row later. */
export function useDrawnRows<Component extends object>() {
  const keys = new Map<Component, string>()
  const componentOf = (key?: string) => [...keys.keys()].find(component => keys.get(component) === key)

  /** For the component's `ref`, which answers null when it is taken down. */
  function keep(key: string, component: unknown): void {
    if (component) keys.set(component as Component, key)
    else keys.delete(componentOf(key)!)
  }

  return { keep, componentOf }
}
