import { Server, ServerCredentials, type handleUnaryCall } from '@grpc/grpc-js'
import type { QuickaddReply } from '@/shared/quickAdd'
import { answerQuickadd } from '@/shared/quickAdd/answerQuickadd'
import { UnimplementedVelnorAssistantService, type QuickaddRequest } from './UnimplementedVelnorAssistantService'

export function serveAssistant(port: string): Server {
  const Quickadd: handleUnaryCall<QuickaddRequest, QuickaddReply> = ({ request }, answer) =>
    answer(null, answerQuickadd(request))
  const server = new Server()
  server.addService(UnimplementedVelnorAssistantService, { Quickadd })
  server.bindAsync(`127.0.0.1:${port}`, ServerCredentials.createInsecure(), error => {
    if (error) throw error
  })
  return server
}
