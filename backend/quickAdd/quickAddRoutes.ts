import { z } from 'zod'
import { apiRoot } from '@/shared/cloud/contract'
import { answerQuickadd } from '@/shared/quickAdd/answerQuickadd'
import { LONGEST_LINE } from '@/shared/quickAdd/findOccasion'
import type { Backend } from '../Backend'
import { read } from '../http/Refusal'

const requestShape = z.object({
  data: z.string().max(LONGEST_LINE),
  ts: z.string().max(40),
  pm_bias: z.boolean(),
  date_format: z.enum(['EU', 'US']),
})

/** Finds the date in a typed line, for devices that have no parser of their own. */
export function quickAddRoutes({ server }: Backend): void {
  server.post(`${apiRoot}/magic/quickadd`, ({ body }) => answerQuickadd(read(requestShape, body)))
}
