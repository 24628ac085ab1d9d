import { spawn } from 'node:child_process'
import { root } from './root.mjs'

/** Runs a program with our own input and output; fails when it fails. */
export function run([program, ...args], options = {}) {
  return new Promise((resolve, reject) => {
    const shell = process.platform === 'win32' && program === 'npm'
    const child = spawn(program, args, { cwd: root, stdio: 'inherit', shell, ...options })
    child.once('error', reject)
    child.once('exit', code => (code === 0 ? resolve() : reject(new Error(`${program} ended with ${code}`))))
  })
}
