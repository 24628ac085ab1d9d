import type { MethodDefinition } from '@grpc/grpc-js'
import type { QuickaddOptions, QuickaddReply } from '@/shared/quickAdd'
import { messageCodec } from './messageCodec'

export interface QuickaddRequest extends QuickaddOptions {
  fallback: boolean
  data: string
  ts: string
}

const request = messageCodec<QuickaddRequest>({
  pm_bias: [1, false],
  fallback: [2, false],
  data: [3, ''],
  ts: [4, ''],
  date_format: [5, ''],
  day: [6, ''],
})

const reply = messageCodec<QuickaddReply>({
  text: [1, ''],
  date: [3, ''],
  start: [4, ''],
  end: [5, ''],
  rrule: [6, ''],
  parsed_text: [7, ''],
  parsed_elsewhere: [8, ''],
  leaves_day_open: [9, false],
  names_day: [10, false],
})

/** The call by which the host asks the assistant's process. */
export const UnimplementedVelnorAssistantService: { Quickadd: MethodDefinition<QuickaddRequest, QuickaddReply> } = {
  Quickadd: {
    path: '/com.velnor.assistant.VelnorAssistant/Quickadd',
    requestStream: false,
    responseStream: false,
    requestSerialize: request.encode,
    requestDeserialize: request.decode,
    responseSerialize: reply.encode,
    responseDeserialize: reply.decode,
  },
}
