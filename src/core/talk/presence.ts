import type { RealtimeChannel } from '@supabase/supabase-js'
import { useCallback, useEffect, useRef, useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { personColor } from './personColor.ts'

/** Someone who has the same record open, with what their app tells of them. */
export type Present<Facts extends object = object> = Facts & {
  userId: string
  displayName: string
  avatarUrl: string | null
  /** In milliseconds since the epoch. */
  joinedAt: number
  color: string
}

/**
 * Who has a record open at the moment. The channel's name is a prefix and the record's id; a migration
 * opens it to the record's readers: `select app.open_channels('notes-presence-', 'public.pages')`.
 * `facts` is what each person begins with, such as a page number; it stays the same object.
 */
export function usePresence<Facts extends object>(
  prefix: string,
  recordId: string | null | undefined,
  facts: Facts,
) {
  const { user, profile } = useAuth()
  const [people, setPeople] = useState<Present<Facts>[]>([])
  const channel = useRef<RealtimeChannel>(undefined)
  /** What the others know of this window, once it has joined. */
  const own = useRef<object>(undefined)
  /** What was told of a record: the others may come to hear of it only later. */
  const told = useRef<{ recordId?: string | null; facts: Partial<Facts> }>({ facts: {} })
  const userId = user?.id
  const displayName = profile?.display_name || user?.email?.split('@')[0] || 'User'
  const avatarUrl = profile?.avatar_url ?? null
  // The profile arrives after the user; until then nobody knows what to call them.
  const isKnown = Boolean(userId && profile)

  useEffect(() => {
    if (!recordId || !userId || !isKnown) return
    const live = supabase.channel(prefix + recordId, {
      config: { private: true, presence: { key: userId } },
    })
    channel.current = live
    live
      .on('presence', { event: 'sync' }, () => {
        setPeople(listPresent<Facts>(live.presenceState(), userId))
      })
      .subscribe((status) => {
        if (status !== 'SUBSCRIBED') return
        const news = told.current.recordId === recordId ? told.current.facts : {}
        own.current = { userId, displayName, avatarUrl, joinedAt: Date.now(), ...facts, ...news }
        live.track(own.current).catch(() => {})
      })
    return () => {
      channel.current = undefined
      own.current = undefined
      setPeople([])
      void supabase.removeChannel(live)
    }
  }, [prefix, recordId, userId, isKnown, displayName, avatarUrl, facts])

  /** Tells the others something new, such as the page that is read now. */
  const update = useCallback(
    (changed: Partial<Facts>) => {
      const before = told.current.recordId === recordId ? told.current.facts : {}
      told.current = { recordId, facts: { ...before, ...changed } }
      const known = own.current as Record<string, unknown> | undefined
      if (!known) return
      if (Object.entries(changed).every(([key, value]) => Object.is(known[key], value))) return
      own.current = { ...known, ...changed }
      channel.current?.track(own.current).catch(() => {})
    },
    [recordId],
  )

  return { people, update }
}

/** Each person once, with their first window, in the order of coming; the reader last. */
export function listPresent<Facts extends object>(
  state: Record<string, readonly object[]>,
  ownId: string,
): Present<Facts>[] {
  return Object.entries(state)
    .flatMap(([userId, [first]]) =>
      first ? [{ ...(first as Present<Facts>), userId, color: personColor(userId) }] : [],
    )
    .sort(
      (a, b) => Number(a.userId === ownId) - Number(b.userId === ownId) || a.joinedAt - b.joinedAt,
    )
}
