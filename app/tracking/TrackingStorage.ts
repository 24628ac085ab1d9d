import type { Platform } from '@/shared/config'

export type TrackingKey = 'app_id' | 'session_id' | 'session_start' | 'last_ping_timestamp'

interface TextStorage {
  read(name: string): string | null
  write(name: string, text: string): void
}

/** Keeps the session on this device: in the host's settings, in a cookie or in the browser's own storage. */
export class TrackingStorage {
  constructor(
    private readonly platform: Platform,
    private readonly cookieDomain?: string,
  ) {}

  get(key: TrackingKey): unknown {
    const settings = this.hostSettings
    if (settings) return settings.get(key) ?? null

    const text = this.texts.read(localName(key))
    return text === null ? null : this.readData(text)
  }

  set(key: TrackingKey, value: unknown): void {
    try {
      const settings = this.hostSettings
      if (settings) settings.set(key, value)
      else this.texts.write(localName(key), JSON.stringify({ data: value }))
    } catch (error) {
      console.warn(`"${key}" could not be stored`, error)
    }
  }

  private get hostSettings() {
    return this.platform === 'desktop' ? window.hostBridge?.store : undefined
  }

  private get texts(): TextStorage {
    return this.platform === 'web' ? cookies(this.cookieDomain) : browserTexts
  }

  private readData(text: string): unknown {
    try {
      return (JSON.parse(text) as { data?: unknown } | null)?.data ?? null
    } catch {
      return this.platform === 'web' ? null : text
    }
  }
}

function localName(key: TrackingKey): string {
  return `_app_t_${key}`
}

const browserTexts: TextStorage = {
  read: name => localStorage.getItem(name),
  write: (name, text) => localStorage.setItem(name, text),
}

const threeYears = 3 * 365 * 24 * 60 * 60

function cookies(domain?: string): TextStorage {
  return {
    read(name) {
      const cookie = document.cookie.split('; ').find(pair => pair.startsWith(`${name}=`))
      return cookie === undefined ? null : decodeURIComponent(cookie.slice(name.length + 1))
    },
    write(name, text) {
      const onDomain = domain ? `; domain=${domain}` : ''
      document.cookie = `${name}=${encodeURIComponent(text)}; max-age=${threeYears}; path=/; secure${onDomain}`
    },
  }
}
