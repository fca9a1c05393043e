import { callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'

/** Whether letters can leave this system. */
export const mailStatus = tableQuery({
  key: ['mail-status'],
  tables: [],
  staleTime: 5 * 60_000,
  read: (signal) => callFunction('mail-status', {}, signal),
})
