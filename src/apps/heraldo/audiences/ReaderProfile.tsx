/*
 * Shows one reader on a page: stage and address on top, then figures and tabs for events, emails
 * and facts. `OneRecord` supplies the reader's row, `Profile` queries the history for it, and
 * `Known` turns both into what is displayed. The history is a query of its own, so title, commands
 * and the edit dialog do not wait for it. Figures are worked out from the sends in that history,
 * except the score, which is stored with the reader.
 */
import { useQuery } from '@tanstack/react-query'
import { PenLine, RotateCcw, UserRound } from 'lucide-react'
import { Fragment, useState } from 'react'
import { OwnTitle } from '#core/frame/OwnTitle.tsx'
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { scoreColor } from '#core/ui/Gauge.tsx'
import { writeDate, writeMoment } from '#core/ui/notation.ts'
import { Page, Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Ring } from '#core/ui/Ring.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import { TouchList } from '../figures/parts/TouchList.tsx'
import { OneRecord } from '../parts/OneRecord.tsx'
import { useMarketing } from '../parts/useMarketing.ts'
import type { Reader } from '../records/audiences.ts'
import { customFields } from '../records/content.ts'
import { knownOf } from './customFields.ts'
import { ReaderDialog } from './ReaderDialog.tsx'
import { historyOf, type ReaderHistory, reactivate } from './readerHistory.ts'

/**
 * A stage that is not listed leaves the badge's `tone` undefined, while its name is still written
 * out.
 */
const stages: Record<string, Tone> = {
  new: 'primary',
  active: 'primary',
  engaged: 'success',
  reactivated: 'success',
  at_risk: 'warning',
  churned: 'destructive',
}

/** Everything about one reader, at an address of its own. */
export default function ReaderProfile() {
  // The key ties the state of `Profile` to one reader: moving to another mounts it afresh, so an
  // edit dialog left open does not carry over to the next person.
  return (
    <OneRecord table="heraldo_subscribers" icon={UserRound} noun="reader" list="audiences/readers">
      {(reader) => <Profile key={reader.id} reader={reader} />}
    </OneRecord>
  )
}

function Profile({ reader }: { reader: Reader }) {
  const { canEdit } = useMarketing()
  const query = useQuery(historyOf(reader))
  const [isEditing, setEditing] = useState(false)
  // Either part may be missing; if both are, this is an empty string and the title falls back to
  // the email address.
  const name = [reader.first_name, reader.last_name].filter(Boolean).join(' ')
  // The filter below drops a command only if `available` is exactly `false`, so "Edit", which
  // leaves it out, stays. That is why the first command wraps its test in `Boolean`: a bare `null`
  // from `bounce_type` would pass the filter and show the button. It needs a bounce and no
  // unsubscription.
  const commands: Command[] = [
    {
      id: 'reader.reactivate',
      label: 'Write to them again',
      icon: RotateCcw,
      available: Boolean(reader.bounce_type && !reader.unsubscribed_at),
      run: () => reactivate(reader.id),
    },
    { id: 'reader.edit', label: 'Edit', icon: PenLine, run: () => setEditing(true) },
  ]
  return (
    <Page>
      <OwnTitle>{name || reader.email}</OwnTitle>
      <Toolbar>
        <Badge tone={stages[reader.lifecycle_stage]}>
          {reader.lifecycle_stage.replaceAll('_', ' ')}
        </Badge>
        <span>{reader.email}</span>
        {canEdit && (
          <span className="ml-auto flex gap-2">
            {commands
              .filter(({ available }) => available !== false)
              .map((command) => (
                <CommandButton key={command.id} command={command} />
              ))}
          </span>
        )}
      </Toolbar>
      <QueryView query={query} failure="This reader could not be loaded.">
        {(history) => <Known reader={reader} history={history} />}
      </QueryView>
      {isEditing && (
        <ReaderDialog
          workspaceId={reader.workspace_id}
          reader={reader}
          onClose={() => setEditing(false)}
        />
      )}
    </Page>
  )
}

/**
 * Taken from the history's own type, so the columns follow whatever its sends contain.
 */
type Send = ReaderHistory['sends'][number]
const when = (at: string | null) => (at ? writeMoment(at) : '—')
const sendColumns: Column<Send>[] = [
  {
    id: 'campaign',
    header: 'Email',
    minWidth: 180,
    // The campaign is a joined record and may be null, in which case the row still shows, as
    // "Unknown".
    cell: ({ heraldo_campaigns }) => heraldo_campaigns?.name ?? 'Unknown',
  },
  {
    id: 'sent',
    header: 'Sent',
    width: 180,
    // Sorting uses the raw timestamp, because the written date in the cell need not sort in order
    // of time.
    sort: (row) => row.sent_at,
    cell: (row) => when(row.sent_at),
  },
  { id: 'opened', header: 'Opened', width: 180, cell: (row) => when(row.opened_at) },
  { id: 'clicked', header: 'Clicked', width: 180, cell: (row) => when(row.clicked_at) },
]

/**
 * Everything here is derived during render from the reader and the loaded history; the definitions
 * of the custom fields come from a list of their own.
 */
function Known({ reader, history }: { reader: Reader; history: ReaderHistory }) {
  const { events, sends, memberships, preferences } = history
  const fields = customFields.useList(reader.workspace_id).rows
  // A send without `sent_at` has not gone out and is left out of the figures, yet the emails tab
  // lists it with a dash. "Opened" and "Clicked" are counted within this list, so neither can
  // exceed "Got".
  const sent = sends.filter(({ sent_at }) => sent_at)
  // Without a sent email the stored score is not shown: the ring is empty and reads "—". A real
  // score of 0 still shows as 0, since the fallbacks use `??`; a score of 80 fills the ring to
  // 0.8.
  const score = sent.length ? reader.engagement_score : undefined
  // The filter at the end removes facts without text, such as an empty tag list, which joins to an
  // empty string, or choices that were never made. Enabled emails, a frequency of "weekly" and no
  // categories give "Emails · weekly". Labels serve as React keys in the list, so a custom field's
  // label should not equal one written here.
  const facts = [
    { label: 'Phone', text: reader.phone },
    { label: 'Tags', text: reader.tags.join(', ') },
    { label: 'Since', text: writeDate(reader.subscribed_at) },
    { label: 'Unsubscribed', text: reader.unsubscribed_at && writeDate(reader.unsubscribed_at) },
    ...knownOf(reader.custom_fields, fields),
    {
      label: 'Belongs to',
      text: memberships
        .map(
          ({ heraldo_audiences: audience, confirmed_at }) =>
            `${audience?.name ?? 'Unknown'}${confirmed_at ? '' : ' (not confirmed yet)'}`,
        )
        .join(', '),
    },
    {
      label: 'Their own choices',
      text:
        preferences &&
        [
          preferences.email_enabled ? 'Emails' : 'No emails',
          preferences.frequency,
          ...(preferences.categories ?? []),
        ]
          .filter(Boolean)
          .join(' · '),
    },
  ].filter(({ text }) => text)
  return (
    <>
      <FigureRow>
        <Figure
          label="Score"
          value={
            <Ring
              label={score === undefined ? 'Nothing sent yet' : `Score: ${score} of 100`}
              fraction={(score ?? 0) / 100}
              color={scoreColor(score ?? 0)}
              size={56}
              strokeWidth={5}
            >
              <span className="text-sm">{score ?? '—'}</span>
            </Ring>
          }
        />
        <Figure label="Got" value={sent.length} />
        <Figure label="Opened" value={sent.filter(({ opened_at }) => opened_at).length} />
        <Figure label="Clicked" value={sent.filter(({ clicked_at }) => clicked_at).length} />
      </FigureRow>
      <Tabs
        label="What is known of them"
        tabs={[
          { value: 'events', label: 'What happened' },
          { value: 'emails', label: 'Emails' },
          { value: 'facts', label: 'About them' },
        ]}
      >
        <TabPanel value="events">
          <Card className="divide-y p-0">
            {events.length === 0 && <p className="p-4 text-muted-foreground">Nothing yet</p>}
            <TouchList events={events} />
          </Card>
        </TabPanel>
        <TabPanel value="emails">
          <DataTable
            label="Emails"
            columns={sendColumns}
            rows={sends}
            rowId={({ id }) => id}
            empty={<p>They got no email yet.</p>}
          />
        </TabPanel>
        <TabPanel value="facts">
          <Card>
            <dl className="grid grid-cols-[auto_minmax(0,1fr)] gap-x-6 gap-y-2">
              {facts.map(({ label, text }) => (
                <Fragment key={label}>
                  <dt className="text-muted-foreground">{label}</dt>
                  <dd className="wrap-anywhere">{text}</dd>
                </Fragment>
              ))}
            </dl>
          </Card>
        </TabPanel>
      </Tabs>
    </>
  )
}
