/*
 * Holds the window's state in refs. Nothing here listens to the window: callers have to report
 * size, network and focus through the setters, while two asynchronous functions ask
 * `window.hostBridge` for focus and maximization. The persistence plugin includes this store, so
 * saved values replace the initial ones at the next start.
 */
import { defineStore } from 'pinia'
import { ref } from 'vue'

const WIDE_WINDOW = 1080

/** The window's own state: sidebar, focus, size, network. Kept on the device. */
export const useMiscStore = defineStore('misc', () => {
  // Measured once, when the store is made: at 1080 the sidebar starts closed, at 1081 open. A
  // saved value wins over this.
  const sidebarOpen = ref(window.innerWidth > WIDE_WINDOW)
  const sidebarWidth = ref(250)
  const windowFocused = ref(true)
  const windowMaximized = ref(false)
  const isOnline = ref(true)
  const isOnBackground = ref(false)
  const viewportWidth = ref(WIDE_WINDOW)

  function openSidebar(): void {
    sidebarOpen.value = true
  }
  function closeSidebar(): void {
    sidebarOpen.value = false
  }
  function toggleSidebar(): void {
    sidebarOpen.value = !sidebarOpen.value
  }
  function setSidebarWidth(pixels: number): void {
    sidebarWidth.value = pixels
  }
  function setViewportWidth(pixels: number): void {
    viewportWidth.value = pixels
  }

  function setWindowFocus(hasFocus: boolean): void {
    windowFocused.value = hasFocus
  }
  function setWindowMaximized(isMaximized: boolean): void {
    windowMaximized.value = isMaximized
  }
  async function setFocusWindowState(): Promise<void> {
    // Without a bridge the window counts as focused. An answer of `false` is kept, since `??`
    // replaces only null and undefined.
    setWindowFocus((await window.hostBridge?.focusState()) ?? true)
  }
  async function initializeWindowMaximized(): Promise<void> {
    setWindowMaximized((await window.hostBridge?.isWindowMaximized()) ?? false)
  }

  function setOnline(reachable: boolean): void {
    isOnline.value = reachable
  }
  function setOnBackground(inBackground: boolean): void {
    isOnBackground.value = inBackground
  }

  return {
    sidebarOpen,
    sidebarWidth,
    windowFocused,
    windowMaximized,
    isOnline,
    isOnBackground,
    viewportWidth,
    openSidebar,
    closeSidebar,
    toggleSidebar,
    setSidebarWidth,
    setViewportWidth,
    setWindowFocus,
    setWindowMaximized,
    setFocusWindowState,
    initializeWindowMaximized,
    setOnline,
    setOnBackground,
  }
})
