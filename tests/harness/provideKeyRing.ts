import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'

const secretTool = `#!/bin/sh
secret="$(dirname "$0")/secret"
case "$1" in
  store) cat > "$secret" ;;
  lookup) cat "$secret" 2> /dev/null ;;
esac
`

/** Applications that start from now on find a key ring of the test's own. Answers how to take it away. */
export async function provideKeyRing(): Promise<() => Promise<void>> {
  const folder = await mkdtemp(join(tmpdir(), 'velnor-key-ring-'))
  await writeFile(join(folder, 'secret-tool'), secretTool, { mode: 0o755 })
  process.env['PATH'] = folder + delimiter + process.env['PATH']
  return () => rm(folder, { recursive: true, force: true })
}
