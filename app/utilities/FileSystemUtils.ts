import type { RuntimeConfig } from '@/shared/config'
import { blobToBytes, bytesToBase64, toBytes } from '@/shared/bytes'

export class FileSystemUtils {
  constructor(
    private readonly config: RuntimeConfig,
    private readonly showError: (text: string) => void,
  ) {}

  /** False when nothing was saved: the user changed their mind, or the file could not be written, which they are told. */
  async saveAs(data: string | Blob, fileName: string): Promise<boolean> {
    try {
      if (this.config.isNativeApp) throw new Error('The native phone application keeps no downloads')
      if (this.config.platform !== 'desktop') return download(data, fileName)
      if (!window.hostBridge) return false
      const isText = typeof data === 'string'
      const bytes = isText ? toBytes(data) : await blobToBytes(data)
      return await window.hostBridge.saveAs(bytesToBase64(bytes), fileName, isText ? 'string' : 'blob')
    } catch (error) {
      console.error('A file could not be saved', error)
      this.showError('The file could not be saved')
      return false
    }
  }

  getOSArch(): string | null {
    return this.config.platform === 'desktop' ? (window.hostBridge?.getOSArch() ?? null) : this.config.os
  }
}

function download(data: string | Blob, fileName: string): boolean {
  const address = URL.createObjectURL(new Blob([data]))
  const link = Object.assign(document.createElement('a'), { href: address, download: fileName })
  link.click()
  // The browser reads the data only after this call.
  setTimeout(() => URL.revokeObjectURL(address), 60_000)
  return true
}
