import { readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { DueHandlers } from './handlers.ts'

export const crewdenHandlers: DueHandlers = {
  // What was decided for this day begins, and whoever holds something that ends is told.
  'crewden-daily': async (payload, host) => {
    const { workspace_id, day } = readObject(payload)
    const since = readText(day, '')
    const p_workspace_id = readText(workspace_id, '')
    const planned = since ? { p_since: since } : {}
    for (let isMore = true; isMore; )
      isMore = dataOf(await asService(host).rpc('crewden_daily', { p_workspace_id, ...planned }))!
  },
}
