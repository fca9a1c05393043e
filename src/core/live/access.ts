import { supabase } from '#core/data/client.ts'
import { toBackendError } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { queryClient, refreshTables } from '#core/data/queries.ts'
import { copiesOf, dropAnswer, dropCopy } from './deviceCopy.ts'
import { isPassing } from './isPassing.ts'

const idsIn = (text: string): string[] =>
  text.match(/[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}/g) ?? []
/** So many are asked about at once, as the server answers with no more rows than a thousand. */
const atOnce = 500

async function askAbout(ids: readonly string[]) {
  const known = new Map<string, boolean | null>()
  for (let from = 0; from < ids.length; from += atOnce) {
    const found = await callDatabase('open_records', { p_ids: ids.slice(from, from + atOnce) })
    for (const { id, is_open } of found) known.set(id, is_open)
  }
  return known
}

const scopeOf = (list: string) => list.split('/')[2]!

/** What was open when it was last asked about, in this window. */
const wasOpen = new Set<string>()

/**
 * Drops from this device, and from the screen, what its reader may not see any more. Guests go on with what they have of
 * a workspace, but for whoever has just become one.
 */
async function dropClosed(userId: string, hasNewRole = false): Promise<void> {
  const { lists, answers } = await copiesOf(userId)
  const onScreen = queryClient.getQueryCache().getAll()
  const keys = [...answers, ...onScreen.map(({ queryKey }) => JSON.stringify(queryKey))]
  const scopes = lists.map(scopeOf).filter((id) => id !== userId)
  const isOpen = await askAbout([...new Set([...scopes, ...keys.flatMap(idsIn)])])
  // A list's record that isn't there was deleted; any other id may be that of something else.
  const isGone = (list: string) => scopeOf(list) !== userId && !isOpen.get(scopeOf(list))
  const closed = new Set(
    [...isOpen].flatMap(([id, open]) => (open === false || (hasNewRole && !open) ? id : [])),
  )
  for (const [id, open] of isOpen) if (open) wasOpen.add(id)
  const isClosed = (key: string) => idsIn(key).some((id) => closed.has(id))
  for (const list of lists) if (isGone(list)) await dropCopy(list)
  if (closed.size === 0) return
  for (const key of answers) if (isClosed(key)) await dropAnswer(key)
  const lost = [...closed].filter((id) => wasOpen.delete(id))
  if (lost.length === 0) return
  // The page chooses another workspace first, so that nobody looks at a failure. What still shows one of these
  // records asks for it again, and is refused.
  await refreshTables(['workspace_members'])
  await queryClient.resetQueries({
    predicate: ({ queryKey }) => idsIn(JSON.stringify(queryKey)).some((id) => lost.includes(id)),
  })
}

/** Somebody else may have ended what no workspace tells of, such as a page that was shared. */
const pause = 5 * 60_000

/** Looks at each start, and whenever this person loses a workspace, whether they may still see what is here. */
export function followAccess(userId: string): () => void {
  const check = (hasNewRole = false) =>
    void dropClosed(userId, hasNewRole).catch((error) => {
      // Without a connection it is asked once that is back.
      if (!isPassing(toBackendError(error))) console.error('Failed to ask what is open:', error)
    })
  let hasJoined = false
  const live = supabase
    .channel(`access-${userId}-${crypto.randomUUID()}`)
    .on(
      'postgres_changes',
      {
        event: 'INSERT',
        schema: 'public',
        table: 'kept_changes',
        filter: `scope_id=eq.${userId}`,
        select: ['id'],
      },
      () => {
        check(true)
        void refreshTables(['workspace_members'])
      },
    )
    // Once it is open, also after the connection was lost.
    .subscribe((status) => {
      if (status !== 'SUBSCRIBED') return
      check()
      // Another role that came in between was told to nobody.
      if (hasJoined) void refreshTables(['workspace_members'])
      hasJoined = true
    })
  const timer = setInterval(() => check(), pause)
  return () => {
    clearInterval(timer)
    void supabase.removeChannel(live)
  }
}
