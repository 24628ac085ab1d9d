import { FileFailureCode, type FileFailure, type FileOutcome } from '@/shared/vaultFolder'

const codes: Record<string, FileFailureCode> = {
  ENOENT: FileFailureCode.MISSING,
  ENOTDIR: FileFailureCode.MISSING,
  ENOSPC: FileFailureCode.NO_SPACE,
  EDQUOT: FileFailureCode.NO_SPACE,
  EACCES: FileFailureCode.NO_ACCESS,
  EPERM: FileFailureCode.NO_ACCESS,
  EROFS: FileFailureCode.NO_ACCESS,
  EBUSY: FileFailureCode.NO_ACCESS,
}

export class FileError extends Error {
  constructor(
    readonly code: FileFailureCode,
    message: string,
  ) {
    super(message)
  }
}

/** Only the system's error code is told, since its message names the path, which says what the user writes about. */
export function describeFailure(error: unknown): FileFailure {
  if (error instanceof FileError) return { code: error.code, message: error.message }
  const systemCode = systemCodeOf(error)
  if (systemCode) return { code: codes[systemCode] ?? FileFailureCode.FAILED, message: systemCode }
  return { code: FileFailureCode.FAILED, message: error instanceof Error ? error.message : String(error) }
}

export function isMissing(error: unknown): boolean {
  return describeFailure(error).code === FileFailureCode.MISSING
}

/** Runs the work on one file and turns whatever it throws into a failure. */
export async function outcomeOf(
  filepath: string,
  work: () => Promise<Partial<FileOutcome> | void>,
): Promise<FileOutcome> {
  try {
    return { filepath, ...(await work()) }
  } catch (error) {
    return { filepath, failure: describeFailure(error) }
  }
}

function systemCodeOf(error: unknown): string | undefined {
  return error instanceof Error && 'code' in error && typeof error.code === 'string' ? error.code : undefined
}
