import { z } from 'zod'
import { largestBody } from '@/shared/cloud/contract'

export const withId = z.object({ id: z.string().min(1).max(500) })

/** A record is kept as it comes; only its id means something here. */
export const recordShape = withId.extend({ returned: z.object({ revision: z.int() }).optional() }).loose()

export const batchShape = z.object({ records: z.array(recordShape).max(1000), create: z.boolean() })

export const largeBody = { bodyLimit: largestBody }
