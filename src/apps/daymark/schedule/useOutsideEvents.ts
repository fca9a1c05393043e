/*
 * Fetches events of a connected Google or Microsoft calendar through the project's edge functions
 * and hands them to React as a plain list. The connection record decides whether anything is asked
 * for, and the reader matching the provider converts each raw event. While loading, after a first
 * failure or without a connection, the list is empty.
 */
import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { pageSettings } from '#core/data/pageSettings.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readList, readObject } from '#lib/read.ts'
import { useCalendarIntegration } from '../records/preferences.ts'
import { type ExternalCalendarEvent, googleEvent, microsoftEvent } from './outsideEvents.ts'

/**
 * The keys double as the provider names in the function's address, so a new provider needs both a
 * reader here and a function of that name.
 */
const readers = { google: googleEvent, microsoft: microsoftEvent }

async function readEvents(
  provider: keyof typeof readers,
  timeMin: string,
  timeMax: string,
  signal: AbortSignal,
): Promise<ExternalCalendarEvent[]> {
  const { url, anonKey } = pageSettings()
  const { data } = await supabase.auth.getSession()
  const response = await fetch(
    `${url}/functions/v1/${provider}-calendar-events?action=list-events`,
    {
      method: 'POST',
      headers: {
        apikey: anonKey,
        authorization: `Bearer ${data.session?.access_token}`,
        'content-type': 'application/json',
      },
      body: JSON.stringify({ timeMin, timeMax }),
      signal,
    },
  )
  // The calendar shows what it has; the connection itself says when it isn't reached.
  if (!response.ok)
    throw new Error(
      `Failed to fetch ${provider === 'google' ? 'Google' : 'Microsoft'} Calendar events`,
    )
  const answer = readObject(await response.json())
  // A reader gives undefined for a cancelled event; the empty list in its place makes flatMap drop
  // it.
  return readList(answer.events).flatMap((event) => readers[provider](event) ?? [])
}

/**
 * One shared list, so that "no events" is the same object at each render and memos that depend on
 * it aren't computed again.
 */
const none: ExternalCalendarEvent[] = []

/** Events of the reader's own calendar elsewhere, for the time that is in front. An answer for another time is never shown. */
export function useOutsideEvents(provider: keyof typeof readers, from: string, until: string) {
  const { isConnected, integration } = useCalendarIntegration(provider)
  // The period is part of the key, so each month has its own answer, which counts as fresh for a
  // minute.
  const query = useQuery(
    tableQuery({
      key: ['outside-events', provider, integration?.id ?? null, from, until],
      tables: ['daymark_connections'],
      enabled: isConnected && integration?.sync_enabled === true,
      staleTime: 60_000,
      read: (signal) => readEvents(provider, from, until, signal),
    }),
  )
  // A disabled query still returns what it has cached, so sync_enabled is checked again here to
  // hide events once syncing is off.
  return integration?.sync_enabled ? (query.data ?? none) : none
}
