/*
 * Reads the active links of a deck and creates, changes and removes them. Public links and links
 * for one address are rows of the same table and go through one `add`, differing in the fields
 * they send. Each write names that table, under which the query is filed too.
 */
import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'

export type DeckShare = Row<'deckora_shares'>
export type SharePermission = 'view' | 'comment'

const changes = ['deckora_shares'] as const

const sharesOf = (deckId: string) =>
  tableQuery({
    key: ['deckora-shares', deckId],
    tables: [...changes],
    // Newest first, so `publicLink` below is the latest one if several are found; `id` settles
    // equal times.
    read: async (signal) =>
      dataOf(
        await supabase
          .from('deckora_shares')
          .select()
          .eq('presentation_id', deckId)
          .eq('is_active', true)
          .order('created_at', { ascending: false })
          .order('id')
          .limit(500)
          .abortSignal(signal),
      ) ?? [],
  })

/** The links by which people outside see a deck. */
export function useDeckShares(deckId: string) {
  const query = useQuery(sharesOf(deckId))
  const shares = query.data ?? []
  // Fields that `share` leaves out, the token among them, are filled in by the database.
  const add = (share: Partial<DeckShare>, success: string, failure: string) =>
    write({
      run: async () =>
        dataOf(
          await supabase
            .from('deckora_shares')
            .insert({ presentation_id: deckId, ...share } as never)
            .select()
            .single(),
        ),
      changes,
      success,
      failure,
    })
  return {
    query,
    shares,
    publicLink: shares.find(({ is_public_link }) => is_public_link),
    createPublicLink: (expires_at: string | null) =>
      add({ expires_at }, 'Public link created', 'Failed to create share link'),
    // The address is stored trimmed and in lower case, so that spelling doesn't matter later; the
    // message shows it as it was typed.
    shareWithEmail: (email: string, permission: SharePermission) =>
      add(
        { email: email.trim().toLowerCase(), permission },
        `Shared with ${email}`,
        'Failed to share',
      ),
    // A `change` may carry just one of the two fields; the other then keeps its value.
    updateShare: (id: string, change: Partial<Pick<DeckShare, 'permission' | 'expires_at'>>) =>
      write({
        run: async () => dataOf(await supabase.from('deckora_shares').update(change).eq('id', id)),
        changes,
        failure: 'Failed to update permission',
      }),
    removeShare: (id: string) =>
      write({
        run: async () => dataOf(await supabase.from('deckora_shares').delete().eq('id', id)),
        changes,
        success: 'Share removed',
        failure: 'Failed to remove share',
      }),
  }
}
