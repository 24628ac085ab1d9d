import { validate } from 'compare-versions'
import { isOlderVersion } from '@/shared/isOlderVersion'
import type { User } from '@/shared/records'
import type { WorkerContext } from '../../context'
import type { CloudWrapper } from './CloudWrapper'

/** An account asks for the highest minimal version of all applications that have synced it. */
export async function checkCompatibility(
  context: WorkerContext,
  userService: CloudWrapper,
  user: User,
): Promise<{ compatible: boolean; message?: string }> {
  const { version, compatibility, feBaseUrl } = context.$config
  const demanded = user.compatibility?.minimal ?? ''
  if (isOlderVersion(version, demanded)) {
    context.emit('database', 'protocol-compatibility-error', undefined)
    return {
      compatible: false,
      message: `Incompatible version, download the latest version from ${feBaseUrl}/download`,
    }
  }
  if (!validate(demanded) || isOlderVersion(demanded, compatibility.minimal)) {
    await userService.save({ id: user.id, compatibility: { minimal: compatibility.minimal } }, { create: false }, '')
  }
  return { compatible: true }
}
