import { BaseSequencer, type TestSpecification } from 'vitest/node'

/** Short files that take long. If one of them began last, all workers but one would wait for it. */
const slowest = [
  'accessibilityOnline',
  'browsers',
  'largeVault',
  'mirror',
  'nothingIsLost',
  'randomFaults',
  'randomWalk',
  'standstill',
  'typingWhileSyncing',
]

export class SlowestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const isSlow = ({ moduleId }: TestSpecification) => slowest.some(name => moduleId.includes(`/${name}.test`))
    const bySize = await super.sort(files)
    return [...bySize.filter(isSlow), ...bySize.filter(file => !isSlow(file))]
  }
}
