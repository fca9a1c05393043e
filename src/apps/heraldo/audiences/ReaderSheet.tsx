import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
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
import { relativeTime } from '../parts/relativeTime.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import type { Reader } from '../records/audiences.ts'
import { ReaderDialog } from './ReaderDialog.tsx'

const profileOf = (reader: Reader) =>
  tableQuery({
    key: ['heraldo-subscriber-profile', reader.id],
    tables: ['heraldo_sends', 'heraldo_audience_subscribers', 'heraldo_subscriber_preferences'],
    read: async () => {
      const [sends, memberships, preferences] = await Promise.all([
        supabase
          .from('heraldo_sends')
          .select('id, sent_at, opened_at, clicked_at, bounced_at, heraldo_campaigns(name)')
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
      return {
        sends: dataOf(sends) ?? [],
        memberships: dataOf(memberships) ?? [],
        preferences: dataOf(preferences),
      }
    },
  })

/** For an address that came back and works again. Whoever left returns by themselves. */
const reactivate = (id: string) =>
  write({
    run: () => callDatabase('heraldo_reactivate', { p_subscriber_id: id }),
    changes: ['heraldo_subscribers', 'heraldo_suppressions'],
    success: 'Subscriber removed from suppression list',
  })

/** Everything about one reader: what they got and did with it, where they belong, what they chose. */
export function ReaderSheet({ reader, onClose }: { reader: Reader; onClose: () => void }) {
  const { canEdit } = useMarketing()
  const query = useQuery(profileOf(reader))
  const [isEditing, setEditing] = useState(false)
  if (isEditing) {
    return <ReaderDialog workspaceId={reader.workspace_id} reader={reader} onClose={onClose} />
  }
  const name = [reader.first_name, reader.last_name].filter(Boolean).join(' ')
  return (
    <Sheet open onOpenChange={onClose} title={name || reader.email} description={reader.email}>
      <DialogBody>
        <QueryView query={query} failure="This reader could not be loaded.">
          {({ sends, memberships, preferences }) => {
            const sent = sends.filter(({ sent_at }) => sent_at)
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
                <Section title="What they got">
                  <ul className="flex flex-col gap-1">
                    {sends.slice(0, 30).map((send) => (
                      <li key={send.id} className="flex justify-between gap-3">
                        <span className="truncate">{send.heraldo_campaigns?.name}</span>
                        <span className="shrink-0 text-muted-foreground text-xs">
                          {send.bounced_at
                            ? 'Came back'
                            : send.clicked_at
                              ? 'Clicked'
                              : send.opened_at
                                ? 'Opened'
                                : 'Sent'}{' '}
                          {relativeTime(send.sent_at)}
                        </span>
                      </li>
                    ))}
                  </ul>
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
