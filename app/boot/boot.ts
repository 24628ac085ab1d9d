import { findObstacle } from './findObstacle'
import { makeConfig } from './makeConfig'

/**
 * The script of the boot page. It stands in the page itself, so that the window has its colours and its frame before
 * the application is there, and even should that never come.
 */
const defaultSidebarWidth = 250

const steps = [
  function makeRuntimeConfig() {
    window.config = makeConfig()
    document.documentElement.dataset.os = window.config.os
    const { platform, systemFrame } = window.config
    document.documentElement.dataset.frame = platform === 'desktop' && !systemFrame ? 'own' : 'system'
  },

  function keepKeys() {
    // Whoever begins to type at once means the application. It takes these keys over when it can hear them.
    const keys: KeyboardEvent[] = []
    const isDesktop = Boolean(window.hostBridge)
    const keep = (event: KeyboardEvent) => {
      const { key, ctrlKey, metaKey, altKey } = event
      const isShortcut = ctrlKey || metaKey || altKey
      // Elsewhere they are those of the person's browser, as are F5 and Tab.
      if (!isDesktop && (isShortcut || (key.length > 1 && key !== 'Enter' && key !== 'Backspace'))) return
      event.preventDefault()
      keys.push(event)
    }
    window.addEventListener('keydown', keep)
    window.earlyKeys = {
      end() {
        window.removeEventListener('keydown', keep)
        delete window.earlyKeys
        return keys
      },
    }
  },

  function startDatabase() {
    // Every first screen waits for it, so it does not wait for the application's scripts.
    const script = document.querySelector<HTMLMetaElement>('meta[name="database-thread"]')?.content
    if (script) window.databaseThread = new Worker(script, { type: 'module', name: 'database' })
  },

  function showTheme() {
    document.documentElement.classList.add(storedTheme().toLowerCase())
  },

  function setSidebarWidth() {
    applySidebarWidth(defaultSidebarWidth)
    // The key under which the application keeps the state of its window.
    const saved = JSON.parse(localStorage.getItem('velnor-window') ?? '{}') as { misc?: { sidebarWidth?: number } }
    if (saved.misc?.sidebarWidth) applySidebarWidth(saved.misc.sidebarWidth)
  },

  function showLoader() {
    const hasSkeleton = JSON.parse(localStorage.getItem('skeleton-loader') ?? 'false') === true
    document.getElementById(hasSkeleton ? 'main-loader' : 'loading-wrapper')!.classList.replace('hide', 'show')
  },

  function connectWindowButtons() {
    for (const action of ['close', 'minimize', 'maximize'] as const) {
      document.getElementById(`boot-${action}`)!.addEventListener('click', () => window.hostBridge?.[action]())
    }
  },
]

const obstacle = findObstacle()
if (obstacle) {
  document.getElementById('boot-obstacle')!.hidden = false
  document.getElementById('boot-reason')!.textContent = obstacle
}

for (const step of obstacle ? [] : steps) {
  try {
    step()
  } catch (error) {
    console.error(`The boot page: ${step.name}`, error)
  }
}

function storedTheme(): string {
  let theme: unknown
  try {
    theme = window.hostBridge?.store.get('theme')
  } catch (error) {
    console.error('The boot page: the stored theme', error)
  }
  theme ||= localStorage.getItem('theme')
  return typeof theme === 'string' && theme ? theme : 'DARK'
}

function applySidebarWidth(pixels: number): void {
  const sidebar = document.getElementById('sidebar')!
  sidebar.setAttribute('width', String(pixels))
  sidebar.style.setProperty('width', `${pixels}px`, 'important')
}
