/*
 * Keeps a log of what people do in a template and prepares it for display. recordSession writes to
 * it without making its caller wait, and holds back quick repeats by means of a map that all
 * callers share. sessionEvents reads the latest 200, and collapseEvents expects them in that
 * order, newest first.
 */
import { type Json, type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import type { Template } from './templates.ts'

export type TemplateSessionEvent = Row<'patternly_session_events'>

/**
 * Names no tables, so this query doesn't say that it depends on changes to any.
 */
export const sessionEvents = (templateId: string) =>
  tableQuery<TemplateSessionEvent[]>({
    key: ['patternly-session-events', templateId],
    tables: [],
    read: async () =>
      dataOf(
        await supabase
          .from('patternly_session_events')
          .select()
          .eq('template_id', templateId)
          .order('created_at', { ascending: false })
          .order('id', { ascending: false })
          .limit(200),
      ) ?? [],
  })

const pause = 5000
const told = new Map<string, number>()

interface Told {
  event_type: string
  section_id?: string | null
  payload?: Json
}

/** Notes what the reader does in a template. The same once more within five seconds says nothing new. */
export function recordSession({ id, workspace_id }: Template, event: Told): void {
  if (!workspace_id) return
  const key = `${id} ${event.event_type}:${event.section_id ?? ''}`
  if (Date.now() - (told.get(key) ?? 0) < pause) return
  // Set before the insert is answered, so a repeat in the meantime is held back too. A failed
  // insert is only logged, and counts as told all the same.
  told.set(key, Date.now())
  // The request is sent only once then is called on it, so that call is needed for more than the
  // warning.
  void supabase
    .from('patternly_session_events')
    .insert({ template_id: id, workspace_id, ...event })
    .then(({ error }) => {
      if (error) console.warn('[patternly-presence] persistEvent failed', error)
    })
}

/** Each of several alike that came within a minute once. The newest comes first. */
export function collapseEvents(events: readonly TemplateSessionEvent[]): TemplateSessionEvent[] {
  const kept: TemplateSessionEvent[] = []
  for (const event of events) {
    // Compares with the last one kept, not the last one seen. Of three alike at 0, 40 and 80
    // seconds back, the second goes and the third stays, as it is 80 seconds from the first.
    // Something different in between also starts anew.
    const last = kept.at(-1)
    const isSame =
      last?.user_id === event.user_id &&
      last.event_type === event.event_type &&
      last.section_id === event.section_id &&
      Math.abs(Date.parse(last.created_at) - Date.parse(event.created_at)) < 60_000
    if (!isSame) kept.push(event)
  }
  return kept
}
