import { execFileSync } from 'node:child_process'
import { fileURLToPath } from 'node:url'

/** Once before all tests: they start the backend some hundred times. */
export default function buildBackend(): void {
  const script = fileURLToPath(new URL('../../scripts/setup/buildBackend.mjs', import.meta.url))
  execFileSync(process.execPath, [script, '--no-build'], { stdio: 'inherit' })
}
