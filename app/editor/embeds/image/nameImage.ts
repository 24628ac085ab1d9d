import { toDayKey } from '@/shared/dates'
import { extensionOf } from './acceptFiles'

/**
 * A browser calls every screenshot "image.png". Where several people have copies of one folder, each would soon show the
 * picture of somebody else, so such a file gets a name that nobody else chooses.
 */
export function nameImage(file: Pick<File, 'name' | 'type'>, id: string): string {
  const hasOwnName = !/^(?:image)?(?:\.\w+)?$/i.test(file.name)
  return hasOwnName ? file.name : `image ${toDayKey(new Date())} ${id.slice(0, 8)}.${extensionOf(file)}`
}
