/*
 * Finds the project's folder from this module's place, two levels up, without a trailing slash.
 */
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('../..', import.meta.url)).replace(/[/\\]$/, '')
