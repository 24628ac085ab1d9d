/** The package has no types of its own; these are the requests that we make. */
declare module 'x11' {
  export type Answer<Value> = (error: Error | null, value: Value) => unknown
  interface Rectangle {
    x: number
    y: number
    width: number
    height: number
  }

  export interface XEvent {
    name: string
    wid: number
    overrideRedirect?: boolean
    keycode?: number
    time?: number
  }

  export interface Extensions {
    xinerama: { QueryScreens(answer: Answer<Rectangle[]>): void }
    shape: {
      Rectangles(operation: number, kind: number, window: number, x: number, y: number, rectangles: number[][]): void
      Mask(operation: number, kind: number, window: number, x: number, y: number, bitmap: number): void
    }
  }

  export interface Client {
    on(event: 'event', listener: (event: XEvent) => void): void
    on(event: 'error', listener: (error: Error) => void): void
    off(event: 'event', listener: (event: XEvent) => void): void
    require<Name extends keyof Extensions>(name: Name, answer: Answer<Extensions[Name]>): void
    terminate(): void

    InternAtom(onlyIfKnown: boolean, name: string, answer: Answer<number>): void
    GetProperty(
      remove: 0,
      window: number,
      name: number,
      type: 0,
      offset: 0,
      length: number,
      answer: Answer<{ data: Buffer }>,
    ): void
    ChangeProperty(mode: 0, window: number, name: number, type: number, format: 32, data: number[]): void
    ChangeWindowAttributes(
      window: number,
      values: { eventMask?: number; overrideRedirect?: 0 | 1; backgroundPixel?: number },
    ): void
    AllocID(): number
    /** Zeros for depth, class and visual take over those of the parent. */
    CreateWindow(
      id: number,
      parent: number,
      x: number,
      y: number,
      width: number,
      height: number,
      border: number,
      depth: 0,
      kind: 0,
      visual: 0,
      values: { backgroundPixel: number },
    ): void
    GetWindowAttributes(window: number, answer: Answer<{ mapState: number }>): void
    GetImage(
      format: 2,
      window: number,
      x: number,
      y: number,
      width: number,
      height: number,
      planes: number,
      answer: Answer<{ data: Buffer }>,
    ): void
    QueryTree(window: number, answer: Answer<{ children: number[] } | undefined>): void
    GetGeometry(window: number, answer: Answer<{ width: number; height: number }>): void
    TranslateCoordinates(
      from: number,
      to: number,
      x: number,
      y: number,
      answer: Answer<{ destX: number; destY: number }>,
    ): void
    QueryPointer(window: number, answer: Answer<{ rootX: number; rootY: number }>): void
    MapWindow(window: number): void
    UnmapWindow(window: number): void
    MoveWindow(window: number, x: number, y: number): void
    SendEvent(destination: number, propagate: 0, mask: number, event: object): void
    SendClientMessage(
      destination: number,
      window: number,
      type: number,
      format: 32,
      data: number[],
      eventMask?: number,
    ): void

    GetKeyboardMapping(first: number, count: number, answer: Answer<number[][]>): void
    GrabKey(
      window: number,
      ownerEvents: 0,
      modifiers: number,
      key: number,
      pointer: number,
      keyboard: number,
      answer: Answer<void>,
    ): void
    UngrabKey(window: number, key: number, modifiers: number): void
  }

  export interface Display {
    client: Client
    min_keycode: number
    max_keycode: number
    screen: [{ root: number }]
  }

  const x11: {
    createClient(answer: Answer<Display>): Client
    createClient(options: { display?: string }, answer: Answer<Display>): Client
    eventMask: Record<
      'KeyPress' | 'PropertyChange' | 'StructureNotify' | 'SubstructureNotify' | 'SubstructureRedirect',
      number
    >
  }
  export default x11
}
