import { type NewRow, type Row, type RowChange, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'

export type ShareLink = Row<'scrivana_share_links'>

/** All links that a document ever had, the newest first. */
export const shareLinks = (documentId: string) =>
  tableQuery<ShareLink[]>({
    key: ['scrivana-links', documentId],
    tables: ['scrivana_share_links'],
    read: async (signal) =>
      dataOf(
        await supabase
          .from('scrivana_share_links')
          .select()
          .eq('document_id', documentId)
          .order('created_at', { ascending: false })
          .order('id')
          .abortSignal(signal),
      ) ?? [],
  })

export const makeLink = (row: NewRow<'scrivana_share_links'>) =>
  write({
    run: async () =>
      dataOf(await supabase.from('scrivana_share_links').insert(row).select('id').single()),
    changes: ['scrivana_share_links'],
    success: 'Link created',
  })

export const changeLink = (
  id: string,
  values: RowChange<'scrivana_share_links'>,
  success?: string,
) =>
  write({
    run: async () => {
      const changed = dataOf(
        await supabase.from('scrivana_share_links').update(values).eq('id', id).select('id'),
      )
      if (!changed?.length) throw new BackendError('refused', 'You can’t change this link.')
    },
    changes: ['scrivana_share_links'],
    success,
  })

export const mailLink = (id: string) => callFunction('scrivana-mail', { kind: 'link', id })
