import { callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'

/** The outside services that this system is connected to, or not. */
export const integrations = tableQuery({
  key: ['wardel-integrations'],
  tables: [],
  staleTime: 5 * 60_000,
  read: (signal) => callFunction('check-integrations', {}, signal),
})
