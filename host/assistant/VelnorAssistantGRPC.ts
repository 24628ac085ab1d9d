import { Client, credentials } from '@grpc/grpc-js'
import type { QuickaddOptions, QuickaddReply } from '@/shared/quickAdd'
import { UnimplementedVelnorAssistantService } from './UnimplementedVelnorAssistantService'

const CHANNEL_WAIT = 60_000
const CALL_WAIT = 5000

/** The host's line to one process of the assistant. */
export class VelnorAssistantGRPC {
  private readonly client: Client

  constructor(address: string) {
    this.client = new Client(address, credentials.createInsecure(), {
      // The first attempt to connect fails, since the new process does not listen yet. The next one comes soon.
      'grpc.initial_reconnect_backoff_ms': 50,
      'grpc.max_reconnect_backoff_ms': 500,
      // What a person types stays on this machine.
      'grpc.enable_http_proxy': 0,
    })
  }

  becomesReady(): Promise<boolean> {
    return new Promise(resolve => this.client.waitForReady(Date.now() + CHANNEL_WAIT, error => resolve(!error)))
  }

  quickadd(data: string, ts: string, options: QuickaddOptions): Promise<QuickaddReply> {
    const { path, requestSerialize, responseDeserialize } = UnimplementedVelnorAssistantService.Quickadd
    const request = { ...options, data, ts, fallback: false }
    const deadline = Date.now() + CALL_WAIT
    return new Promise((resolve, reject) => {
      this.client.makeUnaryRequest(
        path,
        requestSerialize,
        responseDeserialize,
        request,
        { deadline },
        (error, reply) => (reply ? resolve(reply) : reject(error ?? new Error('The assistant gave no reply'))),
      )
    })
  }

  close(): void {
    this.client.close()
  }
}
