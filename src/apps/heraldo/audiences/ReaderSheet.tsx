/*
 * Shows one reader in a sheet: figures, custom fields, audiences, choices and a timeline of what
 * they got and did. `profileOf` reads six tables side by side, brings sends, opens, clicks and
 * purchases into one event shape, and returns the newest of them along with the other records.
 * `ReaderSheet` renders that result and counts its figures from the sends, not from the timeline.
 * Those who may edit can switch to the edit dialog, or reactivate a reader who bounced.
 */
import { useQuery } from '@tanstack/react-query'
import { Fragment, useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { Button } from '#core/ui/Button.tsx'
import { DialogBody, DialogFooter, Sheet } from '#core/ui/Dialog.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { type Touch, TouchList } from '../figures/parts/TouchList.tsx'
import { useMarketing } from '../parts/useMarketing.ts'
import type { Reader } from '../records/audiences.ts'
import { customFields } from '../records/content.ts'
import { knownOf } from './customFields.ts'
import { ReaderDialog } from './ReaderDialog.tsx'

/** So many events of each kind, and of all together. */
const shown = 50

/**
 * A timeline row as the database gives it: the fields of a `Touch` without its `kind`, which `of`
 * adds later, and with the campaign still nested. The campaign is null where an event belongs to
 * none.
 */
interface Happened extends Omit<Touch, 'kind'> {
  heraldo_campaigns: { name: string } | null
}

/**
 * The reader's id is part of the key, so each reader has a cached profile of their own. `tables`
 * lists the same six tables that `read` queries; a query added there belongs in this list too.
 */
const profileOf = (reader: Reader) =>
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
    read: async () => {
      const latest = { ascending: false }
      // The results are taken apart by position, so the names must stay in the order of the
      // queries. The aliases `at:` and `about:` give differing columns the names the timeline
      // expects. Postgres puts nulls first when descending, hence `nullsFirst: false`, which keeps
      // unsent rows from using up the 200; `id` settles ties. Of `heraldo_events` only rows with
      // an amount count as purchases. `maybeSingle` yields null, not an error, for a reader
      // without stored preferences.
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
      // Gives every row its kind and flattens the nested campaign into `campaign_name`, which is
      // undefined when there is no campaign.
      const of = (kind: string, rows: readonly Happened[]) =>
        rows.map(({ heraldo_campaigns: campaign, ...row }) => ({
          ...row,
          kind,
          campaign_name: campaign?.name,
        }))
      // Turns one date column of the sends into events and skips rows where it is null. One send
      // can so appear several times: with `sent_at` and `bounced_at` set it gives a "sent" and a
      // "bounced" entry. The error message goes only with the bounce, so it does not show beside
      // the other kinds.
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
      // Opens and clicks come from their own tables, so repeated ones are listed one by one, while
      // the dates on a send tell only whether it was opened or clicked. A purchase has no text of
      // its own and gets one from amount and currency, such as "20 EUR".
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
      // The dates are parsed so that they compare as moments, newest first, and the cut comes
      // after the sort. Reading 50 rows each of opens, clicks and purchases is enough, since no
      // kind can fill more than the 50 places left. `sends` goes out uncut, as the figures need
      // it.
      return {
        events: events.sort((a, b) => Date.parse(b.at) - Date.parse(a.at)).slice(0, shown),
        sends: dataOf(sends) ?? [],
        memberships: dataOf(memberships) ?? [],
        preferences: dataOf(preferences),
      }
    },
  })

/** For an address that came back and works again. Whoever left returns by themselves. */
const reactivate = (id: string) =>
  write({
    // The change is made by a database function that gets only the id; two tables are named as
    // changed, the readers and the suppressions.
    run: () => callDatabase('heraldo_reactivate', { p_subscriber_id: id }),
    changes: ['heraldo_subscribers', 'heraldo_suppressions'],
    success: 'Subscriber removed from suppression list',
  })

/** Everything about one reader: what they got and did with it, where they belong, what they chose. */
export function ReaderSheet({ reader, onClose }: { reader: Reader; onClose: () => void }) {
  const { canEdit } = useMarketing()
  const query = useQuery(profileOf(reader))
  const further = customFields.useList(reader.workspace_id).rows
  const known = knownOf(reader.custom_fields, further)
  const [isEditing, setEditing] = useState(false)
  // The dialog takes the place of the sheet and gets the same `onClose`, so closing it closes
  // everything rather than returning here. This early return has to stay below the hooks, which
  // React needs in the same order on every render.
  if (isEditing) {
    return <ReaderDialog workspaceId={reader.workspace_id} reader={reader} onClose={onClose} />
  }
  const name = [reader.first_name, reader.last_name].filter(Boolean).join(' ')
  // "Write to them again" needs a bounce and no unsubscription. If reactivating succeeds the sheet
  // closes; if it fails it stays open, and the empty handler keeps the rejection from going
  // unhandled.
  return (
    <Sheet open onOpenChange={onClose} title={name || reader.email} description={reader.email}>
      <DialogBody>
        <QueryView query={query} failure="This reader could not be loaded.">
          {({ events, sends, memberships, preferences }) => {
            // Only sends that went out count. The query reads at most 200, so "Got" cannot rise
            // above that.
            const sent = sends.filter(({ sent_at }) => sent_at)
            // Counts emails, not openings: one email opened five times adds 1.
            const opened = sent.filter(({ opened_at }) => opened_at).length
            const clicked = sent.filter(({ clicked_at }) => clicked_at).length
            return (
              <>
                <FigureRow>
                  <Figure
                    label="Score"
                    value={sent.length ? reader.engagement_score : '—'}
                    detail={reader.lifecycle_stage.replaceAll('_', ' ')}
                  />
                  <Figure label="Got" value={sent.length} />
                  <Figure label="Opened" value={opened} />
                  <Figure label="Clicked" value={clicked} />
                </FigureRow>
                {known.length > 0 && (
                  <Section title="What you know of them">
                    <dl className="grid grid-cols-[auto_minmax(0,1fr)] gap-x-4 gap-y-1">
                      {known.map(({ label, text }) => (
                        <Fragment key={label}>
                          <dt className="text-muted-foreground">{label}</dt>
                          <dd className="break-words">{text}</dd>
                        </Fragment>
                      ))}
                    </dl>
                  </Section>
                )}
                <Section title="Belongs to">
                  <p className="text-muted-foreground">
                    {memberships
                      .map(
                        ({ heraldo_audiences: audience, confirmed_at }) =>
                          `${audience?.name ?? 'Unknown'}${confirmed_at ? '' : ' (not confirmed yet)'}`,
                      )
                      .join(', ') || 'No audience'}
                  </p>
                </Section>
                {preferences && (
                  <Section title="Their own choices">
                    <p className="text-muted-foreground">
                      {[
                        preferences.email_enabled ? 'Emails' : 'No emails',
                        preferences.frequency,
                        ...(preferences.categories ?? []),
                      ]
                        .filter(Boolean)
                        .join(' · ')}
                    </p>
                  </Section>
                )}
                <Section title="What they got and did">
                  <div className="-mx-4 divide-y">
                    <TouchList events={events} />
                  </div>
                </Section>
              </>
            )
          }}
        </QueryView>
      </DialogBody>
      {canEdit && (
        <DialogFooter>
          {reader.bounce_type && !reader.unsubscribed_at && (
            <Button variant="outline" onClick={() => reactivate(reader.id).then(onClose, () => {})}>
              Write to them again
            </Button>
          )}
          <Button variant="outline" onClick={() => setEditing(true)}>
            Edit
          </Button>
        </DialogFooter>
      )}
    </Sheet>
  )
}
