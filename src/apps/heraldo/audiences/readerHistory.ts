/*
 * Gathers what is known of one reader from six tables and merges it into a single timeline, newest
 * first. `historyOf` wraps that reading as a query under the reader's id, and `readHistory` does
 * the work: it asks for everything at once, brings the different rows into one shape, then sorts
 * and cuts them. Sends are used twice, as a source of events and as a list of their own.
 * `reactivate` is the one write, and hands its work to a database function.
 */
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import type { Touch } from '../figures/parts/TouchList.tsx'
import type { Reader } from '../records/audiences.ts'

/** So many events of each kind, and of all together. */
const shown = 50

interface Happened extends Omit<Touch, 'kind'> {
  heraldo_campaigns: { name: string } | null
}

/**
 * The queries don't depend on each other, so they run side by side. Every one of them is narrowed
 * to `reader.id`, and the order of the names on the left must match the order of the queries.
 * Preferences are read with `maybeSingle`, because a reader without a row there is no error.
 */
async function readHistory(reader: Reader) {
  const latest = { ascending: false }
  const [opens, clicks, purchases, sends, memberships, preferences] = await Promise.all([
    supabase
      .from('heraldo_open_events')
      .select('at:opened_at, device, country, heraldo_campaigns(name)')
      .eq('subscriber_id', reader.id)
      .order('opened_at', latest)
      .limit(shown),
    supabase
      .from('heraldo_link_clicks')
      .select('at:clicked_at, about:url, device, country, heraldo_campaigns(name)')
      .eq('subscriber_id', reader.id)
      .order('clicked_at', latest)
      .limit(shown),
    supabase
      .from('heraldo_events')
      .select(
        'at:occurred_at, amount, currency, heraldo_campaigns!heraldo_events_campaign_id_fkey(name)',
      )
      .eq('subscriber_id', reader.id)
      .not('amount', 'is', null)
      .order('occurred_at', latest)
      .limit(shown),
    supabase
      .from('heraldo_sends')
      .select(
        'id, sent_at, opened_at, clicked_at, bounced_at, unsubscribed_at, complained_at, error_message, heraldo_campaigns(name)',
      )
      .eq('subscriber_id', reader.id)
      .order('sent_at', { ascending: false, nullsFirst: false })
      .order('id')
      .limit(200),
    supabase
      .from('heraldo_audience_subscribers')
      .select('joined_at, confirmed_at, heraldo_audiences(name)')
      .eq('subscriber_id', reader.id),
    supabase
      .from('heraldo_subscriber_preferences')
      .select('email_enabled, frequency, categories')
      .eq('subscriber_id', reader.id)
      .maybeSingle(),
  ])
  // Lifts the campaign's name out of its nested row, so that events of every kind carry a flat
  // `campaign_name`; it is undefined where no campaign is attached.
  const of = (kind: string, rows: readonly Happened[]) =>
    rows.map(({ heraldo_campaigns: campaign, ...row }) => ({
      ...row,
      kind,
      campaign_name: campaign?.name,
    }))
  // Reads one time column of the sends as events, skipping sends where it is empty. A send that
  // went out and then bounced gives two events, and only the bounce carries the error message.
  const stamped = (
    kind: string,
    column: 'sent_at' | 'bounced_at' | 'unsubscribed_at' | 'complained_at',
  ) =>
    of(
      kind,
      (dataOf(sends) ?? []).flatMap(({ [column]: at, error_message, heraldo_campaigns }) =>
        at ? [{ at, about: kind === 'bounced' ? error_message : null, heraldo_campaigns }] : [],
      ),
    )
  // Opens and clicks come from their own tables and not from the times on the sends, which would
  // name the same happening twice.
  const events = [
    ...stamped('sent', 'sent_at'),
    ...stamped('bounced', 'bounced_at'),
    ...stamped('unsubscribed', 'unsubscribed_at'),
    ...stamped('complained', 'complained_at'),
    ...of('opened', dataOf(opens) ?? []),
    ...of('clicked', dataOf(clicks) ?? []),
    ...of(
      'bought',
      (dataOf(purchases) ?? []).map(({ amount, currency, ...row }) => ({
        ...row,
        about: `${amount} ${currency}`,
      })),
    ),
  ]
  // Sorting has to come before cutting: the kinds were joined one after the other, so the first
  // fifty of the unsorted list could all be sends. Times are compared as parsed instants, not as
  // text.
  return {
    events: events.sort((a, b) => Date.parse(b.at) - Date.parse(a.at)).slice(0, shown),
    sends: dataOf(sends) ?? [],
    memberships: dataOf(memberships) ?? [],
    preferences: dataOf(preferences),
  }
}
export type ReaderHistory = Awaited<ReturnType<typeof readHistory>>

/** What a reader got and did, where they belong, and what they chose. */
export const historyOf = (reader: Reader) =>
  tableQuery({
    key: ['heraldo-subscriber-profile', reader.id],
    tables: [
      'heraldo_sends',
      'heraldo_open_events',
      'heraldo_link_clicks',
      'heraldo_events',
      'heraldo_audience_subscribers',
      'heraldo_subscriber_preferences',
    ],
    // Runs for the reader whose id is in the key, so two readers don't share a result.
    read: () => readHistory(reader),
  })

/** For an address that came back and works again. Whoever left returns by themselves. */
export const reactivate = (id: string) =>
  write({
    run: () => callDatabase('heraldo_reactivate', { p_subscriber_id: id }),
    changes: ['heraldo_subscribers', 'heraldo_suppressions'],
    success: 'Subscriber removed from suppression list',
  })
