import { deleteNested, getNested, type NestedValues, setNested } from '../../bridge/nestedValues'
import type { SettingsStore } from '../Host'
import { JsonFile } from './JsonFile'

/** The settings of this device, in one file of the profile. */
export class FileSettingsStore implements SettingsStore {
  private readonly file: JsonFile
  readonly values: NestedValues

  constructor(path: string) {
    this.file = new JsonFile(path)
    const stored = this.file.read()
    this.values = typeof stored === 'object' && stored !== null ? (stored as NestedValues) : {}
  }

  get(key: string): unknown {
    return getNested(this.values, key)
  }

  set(key: string, value: unknown): void {
    setNested(this.values, key, value)
    this.file.write(this.values)
  }

  delete(key: string): void {
    deleteNested(this.values, key)
    this.file.write(this.values)
  }

  written(): Promise<void> {
    return this.file.written()
  }
}
