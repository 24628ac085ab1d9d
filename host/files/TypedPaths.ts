import { mkdir, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, isAbsolute, join, resolve } from 'node:path'
import type { PathQuestion } from '../../bridge/HostEvents'

type Question = Omit<PathQuestion, 'suggestion'> & { fileName?: string }

/** Where the desktop has no file dialog, the window asks the user to type a path. */
export class TypedPaths {
  private open: { question: Question; settle: (path: string | null) => void } | null = null

  constructor(private readonly show: (question: PathQuestion) => void) {}

  /** Null when the person cancelled. */
  ask(question: Question): Promise<string | null> {
    this.open?.settle(null)
    const { kind, buttonLabel, fileName = '' } = question
    this.show({ kind, buttonLabel, suggestion: join(homedir(), '/', fileName) })
    return new Promise(settle => (this.open = { question, settle }))
  }

  /** Tells what is wrong with the path; the question then stays open. */
  async answer(typed: string | null): Promise<string | null> {
    const { open } = this
    if (!open) return null
    const path = typed?.trim().replace(/^~(?=\/|$)/, homedir()) ?? null
    const problem = path === null ? null : await prepare(path, open.question.kind)
    if (problem) return problem
    if (this.open === open) this.open = null
    open.settle(path && resolve(path))
    return null
  }
}

async function prepare(path: string, kind: Question['kind']): Promise<string | null> {
  if (!isAbsolute(path)) return 'Give the whole path, beginning with / or ~.'
  const find = (place: string) => stat(place).catch(() => null)
  if (kind === 'new folder') await mkdir(path, { recursive: true }).catch(() => {})
  const found = await find(path)

  switch (kind) {
    case 'new folder':
      return found?.isDirectory() ? null : 'This folder could not be made.'
    case 'folder':
      return found?.isDirectory() ? null : 'There is no such folder.'
    case 'file':
      return found?.isFile() ? null : 'There is no such file.'
    case 'new file':
      if (found) return 'Something has this name already.'
      return (await find(dirname(path)))?.isDirectory() ? null : 'There is no such folder.'
  }
}
