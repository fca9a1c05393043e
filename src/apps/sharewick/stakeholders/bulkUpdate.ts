import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { write } from '#core/data/write.ts'
import type { BulkChangeRequest } from '#lib/equity/bulkChange.ts'
import { plural } from '#lib/text.ts'
import type { Shareholder } from '../records/shareholders.ts'

/** Gives all holders of a request the same values. Moves to another class are logged by the database. */
export const applyBulkChange = ({ patch, shareholders, label }: BulkChangeRequest) =>
  write<void>({
    run: async () => {
      const ids = shareholders.map(({ id }) => id)
      // A long list of ids would not fit into one address.
      for (let start = 0; start < ids.length; start += 200) {
        const part = ids.slice(start, start + 200)
        const changes = patch as Partial<Shareholder>
        const changed = dataOf(
          await supabase.from('sharewick_shareholders').update(changes).in('id', part).select('id'),
        )
        if (changed?.length !== part.length) {
          throw new Error('Not every stakeholder could be changed. Look at the list and try again.')
        }
      }
    },
    changes: ['sharewick_shareholders', 'sharewick_share_classes', 'sharewick_audit_log'],
    success: `Updated ${plural(shareholders.length, 'stakeholder')} · ${label}`,
  })
