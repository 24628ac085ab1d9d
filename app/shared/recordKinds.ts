import { FolderType, SearchIndex } from './constants'

export function hasContent(value: unknown): value is { content: unknown } {
  return typeof value === 'object' && value !== null && Object.hasOwn(value, 'content')
}

export function isFolderRecord(value: unknown): boolean {
  return typeOf(value) === FolderType.FOLDER
}

export function isProjectRecord(value: unknown): boolean {
  return typeOf(value) === FolderType.PROJECT
}

export function isSearchRecord(value: unknown): boolean {
  return typeOf(value) === SearchIndex.SEARCH
}

function typeOf(value: unknown): unknown {
  return (value as { type?: unknown } | null | undefined)?.type
}

/** Whether a remote call got as far as a status; a failed transport has -1. */
export function hasResponseStatus(result: { status?: number } | null | undefined): boolean {
  return Boolean(result?.status)
}
