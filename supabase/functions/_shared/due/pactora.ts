import { readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { DueHandlers } from './handlers.ts'

export const pactoraHandlers: DueHandlers = {
  'pactora-morning': async (payload, host) => {
    const { workspace_id, since } = readObject(payload)
    const p_workspace_id = readText(workspace_id, '')
    const p_since = readText(since, '')
    dataOf(
      await asService(host).rpc('pactora_morning', {
        p_workspace_id,
        ...(p_since && { p_since }),
      }),
    )
  },
}
