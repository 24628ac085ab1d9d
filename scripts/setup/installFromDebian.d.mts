/**
 * Types the installer; its promise also resolves when apt-get fails.
 */
export function installFromDebian(what: string, packages: string[]): Promise<void>
