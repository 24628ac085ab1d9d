import { hasHostBridge } from '@/shared/platform'

declare module '@/services' {
  interface AppServices {
    appStorage: AppStorage
  }
}

/** Small values that belong to this device. They stay when a vault or an account goes. */
export interface AppStorage {
  get(key: string): unknown
  set(key: string, value: unknown): void
  delete(key: string): void
}

/** The host's settings on the desktop, the browser's own storage elsewhere. */
export function createAppStorage(): AppStorage {
  return hasHostBridge() && window.hostBridge ? new HostStorage(window.hostBridge.store) : new BrowserStorage()
}

class HostStorage implements AppStorage {
  constructor(private readonly settings: AppStorage) {}

  get(key: string): unknown {
    return this.settings.get(key) ?? null
  }

  set(key: string, value: unknown): void {
    this.settings.set(key, value)
  }

  delete(key: string): void {
    this.settings.delete(key)
  }
}

export class BrowserStorage implements AppStorage {
  get(key: string): unknown {
    const stored = localStorage.getItem(localKey(key))
    if (stored === null) return null
    const record = readRecord(stored)
    return record?.data ?? null
  }

  set(key: string, value: unknown): void {
    try {
      localStorage.setItem(localKey(key), JSON.stringify({ data: value }))
    } catch {
      console.warn('localStorage is full')
    }
  }

  delete(key: string): void {
    localStorage.removeItem(localKey(key))
  }
}

function localKey(key: string): string {
  return `_app_storage_${key}`
}

/** Other versions stored texts as they were. */
function readRecord(stored: string): { data?: unknown } | null {
  try {
    return JSON.parse(stored) as { data?: unknown } | null
  } catch {
    return { data: stored }
  }
}
