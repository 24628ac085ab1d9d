import { compareVersions, validate } from 'compare-versions'

/** A text that names no version is neither older nor newer. */
export function isOlderVersion(version: string, other: string): boolean {
  return validate(version) && validate(other) && compareVersions(version, other) < 0
}
