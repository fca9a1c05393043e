import { supabase } from '#core/data/client.ts'
import type { Actor } from '#lib/equity/history.ts'

/** The people behind these ids. A log without names is still a log, so a failure leaves them out. */
export async function readActors(
  ids: readonly (string | null)[],
  signal: AbortSignal,
): Promise<Actor[]> {
  const distinct = [...new Set(ids.filter((id) => id !== null))]
  if (distinct.length === 0) return []
  const { data } = await supabase
    .from('profiles')
    .select('user_id, display_name, email')
    .in('user_id', distinct)
    .abortSignal(signal)
  return data ?? []
}
