import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'

/** Everything that belongs to the second goes to the first. */
export const mergeInvestors = (kept: string, gone: string) =>
  write({
    run: () => callDatabase('capitra_merge_investors', { p_kept: kept, p_gone: gone }),
    changes: [
      'capitra_letters',
      'capitra_documents',
      'capitra_room_links',
      'capitra_room_visits',
      'capitra_room_requests',
    ],
    success: 'They are one investor now',
  })
