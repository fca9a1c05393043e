import { readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { enrichTable } from '../sheets/enrichTable.ts'
import type { DueHandlers } from './handlers.ts'

/** Rows of an import whose window went away before the last part: they were never seen. */
async function dropAbandoned(payload: unknown, host: FunctionHost): Promise<void> {
  const p_change_id = readText(readObject(payload).change_id, '')
  for (;;) {
    const data = dataOf(await asService(host).rpc('drop_unpublished_rows', { p_change_id }))
    if (!data) return
  }
}

export const gridmereHandlers: DueHandlers = {
  'gridmere-enrichment': enrichTable,
  'gridmere-abandoned': dropAbandoned,
}
