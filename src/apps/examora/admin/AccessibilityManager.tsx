/*
 * Lets a team answer candidates' requests for accommodations, look through the catalogue of what
 * can be granted, and see the accessibility checks. A request goes from the query to a card, whose
 * buttons put it into the state of `Requests`; that opens the dialog, which sends the decision to
 * the database. The catalogue has its own query, which counts how often each accommodation was
 * approved. Both queries name `examora_requests` as their table, and the dialog lists that table
 * among its changes.
 */
import { useQuery } from '@tanstack/react-query'
import { Accessibility } from 'lucide-react'
import { useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import { usePeople } from '#core/talk/usePeople.ts'
import { Badge, StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { Tabs } from '#core/ui/Tabs.tsx'
import { accommodations, accommodationTypes, timeFor } from '#lib/assessments/accommodations.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { HueChip } from '../parts/chips.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { AccessibilityChecks } from './AccessibilityChecks.tsx'

/**
 * The workspace id is part of the key, so each workspace has its own cached list, and nothing is
 * read while the id is empty.
 */
const requestsIn = (workspaceId: string) =>
  tableQuery({
    key: ['examora-requests', workspaceId],
    tables: ['examora_requests'],
    enabled: Boolean(workspaceId),
    // Brings the newest 300 requests, each with a few columns of its invitation, because the cards
    // show the candidate and test from there. Older requests beyond the 300 do not appear. A null
    // result becomes an empty list.
    read: async () =>
      dataOf(
        await supabase
          .from('examora_requests')
          .select(
            '*, examora_invitations(candidate_name, candidate_email, assessment_title, status)',
          )
          .eq('workspace_id', workspaceId)
          .order('requested_at', { ascending: false })
          .limit(300),
      ) ?? [],
  })
/**
 * Derived from what the query returns: the promise is unwrapped and one element taken. A column
 * added to or dropped from the `select` above changes this type too, so the compiler finds the
 * places that depend on it.
 */
type AccommodationRequest = Awaited<
  ReturnType<NonNullable<ReturnType<typeof requestsIn>['queryFn']>>
>[number]

/**
 * `RequestCard` looks a status up here without a fallback, so a new status in the database needs
 * an entry before it can be drawn.
 */
const statuses: Record<string, { label: string; tone: Tone }> = {
  pending: { label: 'Pending', tone: 'warning' },
  approved: { label: 'Approved', tone: 'success' },
  denied: { label: 'Denied', tone: 'destructive' },
  expired: { label: 'Expired', tone: 'neutral' },
}

/** Tests that fit people with disabilities. What they write about it is for admins alone. */
export default function AccessibilityManager() {
  // Only the chosen tab is mounted. Switching away unmounts the others, so an open decision dialog
  // and what was typed in it are gone on return.
  const [tab, setTab] = useState<'requests' | 'catalogue' | 'checks'>('requests')
  return (
    <>
      <Tabs
        label="Accessibility"
        value={tab}
        onValueChange={setTab}
        tabs={[
          { value: 'requests', label: 'Requests' },
          { value: 'catalogue', label: 'Accommodations' },
          { value: 'checks', label: 'Checks' },
        ]}
      />
      {tab === 'requests' && <Requests />}
      {tab === 'catalogue' && <Catalogue />}
      {tab === 'checks' && <AccessibilityChecks />}
    </>
  )
}

function Requests() {
  const { workspaceId } = useExamora()
  const query = useQuery(requestsIn(workspaceId))
  useLiveRows(['examora_requests'], 'workspace_id', workspaceId)
  // Holds the request together with the answer that was clicked; undefined means that no dialog is
  // open. It keeps the request as it was at the click, even if the list is read again meanwhile.
  // Closing unmounts the dialog, so the next one starts with fresh fields.
  const [decided, setDecided] = useState<{ request: AccommodationRequest; isGranted: boolean }>()
  return (
    <>
      <QueryView
        query={query}
        empty={
          <EmptyState
            icon={Accessibility}
            title="No requests yet"
            description="Candidates ask on the first page of their test, and wait for your answer before they begin."
          />
        }
      >
        {(rows) => (
          <ul className="flex flex-col gap-2">
            {rows.map((request) => (
              <li key={request.id}>
                <RequestCard
                  request={request}
                  onDecide={(isGranted) => setDecided({ request, isGranted })}
                />
              </li>
            ))}
          </ul>
        )}
      </QueryView>
      {decided && <DecideDialog {...decided} onClose={() => setDecided(undefined)} />}
    </>
  )
}

/**
 * The card decides nothing itself: true asks for the approval dialog, false for the denial.
 */
interface RequestCardProps {
  request: AccommodationRequest
  onDecide: (isGranted: boolean) => void
}

function RequestCard({ request, onDecide }: RequestCardProps) {
  const { shortMoment } = useNotation()
  const nameOf = usePeople([request.reviewed_by])
  const invitation = request.examora_invitations
  // The buttons depend on two statuses, the request's and the invitation's. A pending request can
  // be answered whatever the invitation says. An approved one offers "Change" and "Deny", and a
  // denied one "Approve", but just while the invitation is `sent` or `opened`. An expired request
  // offers nothing, and without an invitation only a pending one stays open.
  const { label, tone } = statuses[request.status]!
  // Whoever decided may think again until the test begins.
  const isOpen =
    request.status === 'pending' ||
    (request.status !== 'expired' && ['sent', 'opened'].includes(invitation?.status ?? ''))
  return (
    <Card className={cn('flex flex-col gap-2', request.status === 'pending' && 'border-warning')}>
      <header className="flex flex-wrap items-center gap-2">
        <span className="min-w-0 truncate font-medium">{invitation?.candidate_name}</span>
        <StatusBadge tone={tone}>{label}</StatusBadge>
        {request.documentation && <Badge>DOCUMENTED</Badge>}
        <span className="ml-auto shrink-0 text-muted-foreground text-xs">
          {timeAgo(request.requested_at, new Date())}
        </span>
      </header>
      <p className="text-muted-foreground">
        {invitation?.candidate_email} — {invitation?.assessment_title}
      </p>
      <p className="flex flex-wrap gap-1.5">
        {request.accommodations.map((name) => (
          <Badge key={name} tone="outline">
            {name}
          </Badge>
        ))}
      </p>
      {request.reason && <p className="whitespace-pre-wrap">“{request.reason}”</p>}
      {request.notes && <p className="text-muted-foreground">Note: {request.notes}</p>}
      {request.reviewed_at && (
        <p className="text-muted-foreground text-xs">
          Reviewed by {nameOf(request.reviewed_by).name} — {shortMoment(request.reviewed_at)}
        </p>
      )}
      {isOpen && (
        <footer className="flex gap-2">
          <Button size="sm" variant="outline" onClick={() => onDecide(true)}>
            {request.status === 'approved' ? 'Change' : 'Approve'}
          </Button>
          {request.status !== 'denied' && (
            <Button size="sm" variant="outline" onClick={() => onDecide(false)}>
              Deny
            </Button>
          )}
        </footer>
      )}
    </Card>
  )
}

interface DecideDialogProps {
  request: AccommodationRequest
  isGranted: boolean
  onClose: () => void
}

/**
 * Serves both answers. The time fields appear for an approval alone, while the note can go with
 * either.
 */
function DecideDialog({ request, isGranted, onClose }: DecideDialogProps) {
  // What the requested accommodations suggest by themselves, used to fill the fields for a first
  // approval.
  const usual = timeFor(request.accommodations, 1)
  // Just an approved request has granted values worth keeping. One that was denied and is now
  // approved starts from the suggestion again, like a pending one.
  const isAgain = request.status === 'approved'
  // Kept as text, so that the field can be empty or half typed while somebody edits it. It becomes
  // a number on submit.
  const [factor, setFactor] = useState(String(isAgain ? request.factor : usual.factor))
  const [extra, setExtra] = useState(String(isAgain ? request.extra_minutes : usual.extraMinutes))
  // While this is on, both number fields are disabled but keep their values, and those are still
  // sent along with the flag.
  const [isUnlimited, setUnlimited] = useState(isAgain ? request.is_unlimited : usual.isUnlimited)
  const [note, setNote] = useState(request.notes ?? '')
  // The requested accommodations that carry no mode, no config and no unlimited time, so there is
  // no setting that would carry them out. They are listed in the notice for a person to handle.
  // `isUnlimited` is renamed to `ends` here because the state above already uses that name.
  const byHand = accommodations.filter(
    ({ name, mode, config, isUnlimited: ends }) =>
      request.accommodations.includes(name) && !mode && !config && !ends,
  )
  return (
    <FormDialog
      title={isGranted ? 'Approve' : 'Deny'}
      description={request.accommodations.join(', ')}
      onClose={onClose}
      onSubmit={async () => {
        // An emptied factor gives `Number('')`, which is 0, and so falls back to 1; emptied
        // minutes become 0. A denial sends the time values as well, as they were first filled in.
        // `p_was` carries the status the request had when the dialog was opened, not one that
        // arrived since.
        await write({
          run: () =>
            callDatabase('examora_decide_request', {
              p_id: request.id,
              p_status: isGranted ? 'approved' : 'denied',
              p_notes: note,
              p_factor: Number(factor) || 1,
              p_extra_minutes: Number(extra) || 0,
              p_is_unlimited: isUnlimited,
              p_was: request.status,
            }),
          changes: ['examora_requests', 'examora_invitations'],
          success: `${isGranted ? 'Approved' : 'Denied'} accommodations for ${request.examora_invitations?.candidate_name}`,
        })
      }}
    >
      {isGranted && (
        <>
          <Field label="Times the usual time">
            <Input
              type="number"
              min={1}
              max={10}
              step={0.05}
              disabled={isUnlimited}
              value={factor}
              onValueChange={setFactor}
            />
          </Field>
          <Field label="Minutes for breaks">
            <Input
              type="number"
              min={0}
              max={1440}
              disabled={isUnlimited}
              value={extra}
              onValueChange={setExtra}
            />
          </Field>
          <Switch
            label="No limit of time"
            className="col-span-2"
            checked={isUnlimited}
            onCheckedChange={setUnlimited}
          />
          {byHand.length > 0 && (
            <Notice className="col-span-2">
              Somebody has to see to this: {byHand.map(({ name }) => name).join(', ')}. The page
              does the rest by itself, also in a test that runs already.
            </Notice>
          )}
        </>
      )}
      <Field label="Note" optional help="The candidate reads it." className="col-span-2">
        <Textarea
          rows={2}
          maxLength={5000}
          value={note}
          onChange={({ target }) => setNote(target.value)}
        />
      </Field>
    </FormDialog>
  )
}

/** What was granted in the workspace, each time that it was. */
const grantedIn = (workspaceId: string) =>
  tableQuery({
    key: ['examora-granted', workspaceId],
    tables: ['examora_requests'],
    enabled: Boolean(workspaceId),
    read: async () => {
      // Reads in ranges, so the count is not cut off at one page. The order by `id` matters:
      // without a fixed order, neighbouring pages could repeat some rows and miss others.
      const rows = await readAll((from, to) =>
        supabase
          .from('examora_requests')
          .select('accommodations')
          .match({ workspace_id: workspaceId, status: 'approved' })
          .order('id')
          .range(from, to),
      )
      // Keeps duplicates on purpose, since the catalogue counts them. Requests with [A, B] and [A]
      // give [A, B, A], so A was applied 2 times and B once.
      return rows.flatMap((row) => row.accommodations)
    },
  })

function Catalogue() {
  // Undefined until the rows are read, and the card then shows no number at all. Once they are
  // there, an accommodation that nobody was granted shows "0 applied", as an empty list is still
  // truthy.
  const { data: granted } = useQuery(grantedIn(useExamora().workspaceId))
  return (
    <div className="@container">
      <div className="grid @2xl:grid-cols-2 gap-3">
        {accommodations.map(({ name, description, type, isDefault, config }) => (
          <Card key={name} className="flex flex-col gap-1.5">
            <span className="flex items-center gap-2 font-medium">
              <span className="truncate">{name}</span>
              {isDefault && <Badge tone="primary">DEFAULT</Badge>}
            </span>
            <span className="text-muted-foreground">{description}</span>
            <span className="flex items-center gap-2 text-muted-foreground text-xs">
              <HueChip color={accommodationTypes[type].color}>
                {accommodationTypes[type].label}
              </HueChip>
              {granted && `${granted.filter((each) => each === name).length} applied`}
              {Object.entries(config ?? {}).map(([key, value]) => (
                <span key={key}>{`${key}: ${value}`}</span>
              ))}
            </span>
          </Card>
        ))}
      </div>
    </div>
  )
}
