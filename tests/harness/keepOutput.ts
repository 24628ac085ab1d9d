import type { ChildProcess } from 'node:child_process'

/** Keeps what a process writes, for whoever asks. Its errors are seen as ever. */
export function keepOutput({ stdout, stderr }: ChildProcess): () => string {
  let output = ''
  stdout?.on('data', text => (output += String(text)))
  stderr?.on('data', (text: Buffer) => {
    output += String(text)
    process.stderr.write(text)
  })
  return () => output
}
