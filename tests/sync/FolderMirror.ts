import {
  copyFileSync,
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmdirSync,
  rmSync,
  statSync,
  utimesSync,
} from 'node:fs'
import { dirname, join, relative } from 'node:path'
import type { TestContext } from 'vitest'

const DRAFT = '.mirror-'
const FOLDER = '/'
/** Milliseconds. It takes a while to notice a change, and to carry it to another device. */
const DELAY = 1000

/**
 * Another sync program, which keeps two folders alike: it copies what has changed in one of them since its last look. Of a
 * file that has changed in both it takes the later.
 */
export class FolderMirror {
  /** What both had then, by path: the text of a file. */
  private readonly known = new Map<string, string>()
  /** Texts that were changed in one folder, and replaced because the file had changed in the other one as well. */
  readonly replaced: string[] = []

  constructor(
    private readonly one: string,
    private readonly other: string,
  ) {}

  /** Looks again and again until the test ends. */
  start({ onTestFinished }: TestContext): void {
    const looking = setInterval(() => this.look(), 400)
    onTestFinished(() => clearInterval(looking))
  }

  look(): void {
    const [first, second] = [this.one, this.other].map(list) as [Map<string, string>, Map<string, string>]
    // The deepest first, so that a folder is empty when its turn to be removed comes.
    const paths = [...new Set([...first.keys(), ...second.keys(), ...this.known.keys()])].sort().reverse()
    for (const path of paths) {
      const value = this.settle(path, first.get(path), second.get(path))
      if (value === undefined) this.known.delete(path)
      else this.known.set(path, value)
    }
  }

  private settle(path: string, here: string | undefined, there: string | undefined): string | undefined {
    const before = this.known.get(path)
    if (here === there) return here
    if ([this.one, this.other].some(folder => hasJustChanged(join(folder, path)))) return before
    if (here !== before && there !== before && here !== undefined && there !== undefined) return this.takeLater(path)
    // What was changed in one folder and deleted in the other stays.
    const isFromOne = there === before || (there === undefined && here !== before)
    const [from, to, value] = isFromOne ? [this.one, this.other, here] : [this.other, this.one, there]
    const target = join(to, path)
    // Somebody has written there since both folders were listed.
    if (read(target) !== (isFromOne ? there : here)) return before
    if (value === FOLDER) mkdirSync(target, { recursive: true })
    else if (value !== undefined) copy(join(from, path), target)
    else if (before !== FOLDER) rmSync(target, { force: true })
    else if (existsSync(target) && readdirSync(target).length === 0) rmdirSync(target)
    else return before
    return value
  }

  private takeLater(path: string): string {
    const files = [join(this.one, path), join(this.other, path)]
    const [later, other] = files.sort((a, b) => statSync(b).mtimeMs - statSync(a).mtimeMs) as [string, string]
    this.replaced.push(readFileSync(other, 'utf8'))
    copy(later, other)
    return readFileSync(later, 'utf8')
  }
}

function list(folder: string): Map<string, string> {
  const entries = readdirSync(folder, { recursive: true, withFileTypes: true }).filter(
    ({ name }) => !name.startsWith(DRAFT) && !/^\.velnor-.*tmp$/.test(name),
  )
  return new Map(
    entries.flatMap(entry => {
      const path = join(entry.parentPath, entry.name)
      const text = read(path)
      return text === undefined ? [] : [[relative(folder, path), text]]
    }),
  )
}

function read(path: string): string | undefined {
  const found = lstatSync(path, { throwIfNoEntry: false })
  return found?.isDirectory() ? FOLDER : found && readFileSync(path, 'utf8')
}

/** A folder changes with what lies in it. */
function hasJustChanged(path: string): boolean {
  const found = lstatSync(path, { throwIfNoEntry: false })
  return found?.isFile() === true && Date.now() - found.ctimeMs < DELAY
}

function copy(from: string, to: string): void {
  mkdirSync(dirname(to), { recursive: true })
  const draft = join(dirname(to), DRAFT + String(Math.random()))
  copyFileSync(from, draft)
  const { mtime } = statSync(from)
  utimesSync(draft, mtime, mtime)
  renameSync(draft, to)
}
