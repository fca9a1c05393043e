import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { write } from '#core/data/write.ts'
import type { Page } from './pageTree.ts'

/** Takes a page out of the trash, with the pages below it. */
export const restorePage = ({ id }: Page) =>
  write({
    run: async () => {
      const change = supabase.from('pages').update({ deleted_at: null })
      dataOf(await change.eq('id', id).select('id').single())
    },
    changes: ['pages'],
    success: 'Page restored',
    failure: 'Failed to restore page',
  })
