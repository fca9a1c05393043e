/*
 * Lists the tests with noted signals by the state of their review, lets a person record a
 * judgement on one, and sums the signals up in figures and charts. The list passes the opened row
 * to a dialog, which reads that row's signals and sends the judgement through a database function.
 * List, dialog and figures share no state in the browser: they meet in the examora_invitations
 * table, which the write names as changed. Labels and colours come from the tables in signals.ts,
 * whose keys must match the stored values.
 */
import { useQuery } from '@tanstack/react-query'
import { ShieldAlert } from 'lucide-react'
import { useMemo, useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { Tabs } from '#core/ui/Tabs.tsx'
import { sum } from '#lib/number.ts'
import { optionsOf } from '#lib/optionsOf.ts'
import { HueChip } from '../parts/chips.tsx'
import { FilterChips } from '../parts/FilterChips.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { useFigures } from '../records/figures.ts'
import { type AssessmentInvitation, invitations } from '../records/invitations.ts'
import { reviewStatuses, riskLevels, signalKinds } from './signals.ts'

/**
 * Serves two places: the chips above the list, and the choice in the dialog, where "pending" is
 * taken out.
 */
const filters = Object.entries(reviewStatuses).map(([value, { label }]) => ({ value, label }))

/** Tests during which something was noted, for people to look at. Nothing here has ended one. */
export default function ExamProctoring() {
  // Just one of the two tabs is mounted at a time, so going to the analytics and back starts the
  // list again at "pending".
  const [tab, setTab] = useState<'attempts' | 'analytics'>('attempts')
  return (
    <>
      <Tabs
        label="Proctoring"
        value={tab}
        onValueChange={setTab}
        tabs={[
          { value: 'attempts', label: 'Attempts' },
          { value: 'analytics', label: 'Analytics' },
        ]}
      />
      {tab === 'attempts' ? <Attempts /> : <ProctoringAnalyticsTab />}
    </>
  )
}

/**
 * The list for one review status at a time. The status goes into the query itself, so choosing a
 * chip asks for other rows and does not sift those already loaded.
 */
function Attempts() {
  const { workspaceId } = useExamora()
  const { date } = useNotation()
  // Starts with what still waits for a judgement. The value must be a key of reviewStatuses,
  // because the chips are made from them.
  const [status, setStatus] = useState('pending')
  // The row whose dialog is open, or undefined. Closing unmounts the dialog, so the next one takes
  // its starting values from its own row.
  const [shown, setShown] = useState<AssessmentInvitation>()
  // `readOn` fetches further rows; the button for it is drawn just while there is such a function.
  const { query, readOn } = invitations.usePages(workspaceId, { only: { risk_status: status } })
  // Depends on the notation's `date` alone: the other cells read nothing but their row and fixed
  // tables.
  const columns = useMemo(
    (): Column<AssessmentInvitation>[] => [
      {
        id: 'candidate',
        header: 'Candidate',
        minWidth: 200,
        cell: ({ candidate_name }) => (
          <span className="truncate font-medium">{candidate_name}</span>
        ),
      },
      {
        id: 'assessment',
        header: 'Assessment',
        minWidth: 180,
        cell: ({ assessment_title }) => assessment_title,
      },
      {
        id: 'level',
        header: 'Risk',
        width: 110,
        cell: ({ risk_level }) => {
          // A missing or unknown level finds no entry and shows a dash, so rows that nobody has
          // judged can stand in the list.
          const look = riskLevels[risk_level as keyof typeof riskLevels]
          return look ? <HueChip color={look.color}>{look.label}</HueChip> : '—'
        },
      },
      {
        id: 'status',
        header: 'Review',
        width: 120,
        cell: ({ risk_status }) => {
          // Without a status a row counts as pending. Any other value needs its entry in
          // reviewStatuses, because taking `label` and `tone` from undefined would throw and break
          // the table.
          const { label, tone } = reviewStatuses[risk_status ?? 'pending']!
          return <StatusBadge tone={tone}>{label}</StatusBadge>
        },
      },
      {
        id: 'date',
        header: 'Date',
        width: 115,
        cell: ({ completed_at }) => (completed_at ? date(completed_at) : '—'),
      },
    ],
    [date],
  )
  return (
    <>
      <FilterChips label="Review" options={filters} value={status} onValueChange={setStatus} />
      <DataTable
        label="Attempts"
        columns={columns}
        rows={query.data as AssessmentInvitation[] | undefined}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={setShown}
        empty={
          <EmptyState
            icon={ShieldAlert}
            title="None of these"
            description="Tests stand here when their candidate left the page, pasted or the like."
          />
        }
      />
      {readOn && (
        <Button variant="outline" className="self-center" onClick={() => void readOn()}>
          Show more
        </Button>
      )}
      {shown && <JudgeDialog attempt={shown} onClose={() => setShown(undefined)} />}
    </>
  )
}

/**
 * What was noted during one attempt, the earliest first. The invitation's id is in the key, so two
 * attempts do not share an answer.
 */
const signalsOf = (invitationId: string) =>
  tableQuery({
    key: ['examora-signals', invitationId],
    tables: ['examora_invitations'],
    // At most 300 signals are read. With 350 noted, the dialog shows the first 300 and leaves out
    // the latest 50. A null answer becomes an empty list.
    read: async () =>
      dataOf(
        await supabase
          .from('examora_signals')
          .select('id, kind, at, seconds, detail')
          .eq('invitation_id', invitationId)
          .order('at')
          .limit(300),
      ) ?? [],
  })

/**
 * Shows the signals of one attempt beside the form that judges it. The fields are filled once from
 * the row on mounting and are not overwritten if the row is read again while somebody writes.
 */
function JudgeDialog({ attempt, onClose }: { attempt: AssessmentInvitation; onClose: () => void }) {
  const { exactMoment } = useNotation()
  // Empty until the signals arrive, so the form can be used meanwhile.
  const { data = [] } = useQuery(signalsOf(attempt.id))
  // "pending" is not among the choices, so a pending or missing status starts as "reviewed". An
  // earlier judgement stays: "confirmed" opens as "confirmed".
  const [status, setStatus] = useState(
    attempt.risk_status === 'pending' ? 'reviewed' : (attempt.risk_status ?? 'reviewed'),
  )
  // An attempt without a level starts as "low", and saving stores that even if nobody touched the
  // field.
  const [level, setLevel] = useState(attempt.risk_level ?? 'low')
  const [note, setNote] = useState(attempt.risk_note ?? '')
  return (
    <FormDialog
      title={attempt.candidate_name}
      description={attempt.assessment_title}
      submitLabel="Save"
      onClose={onClose}
      onSubmit={async () => {
        // Status, level and note go in one call, so a judgement is saved as a whole. `changes`
        // names the same table that the signals query and the analytics figures are declared with;
        // leaving it out would cut the tie between this write and those reads.
        await write({
          run: () =>
            callDatabase('examora_judge_risk', {
              p_invitation_id: attempt.id,
              p_status: status,
              p_level: level,
              p_note: note,
            }),
          changes: ['examora_invitations'],
        })
      }}
    >
      <ol className="col-span-2 flex max-h-72 flex-col divide-y overflow-y-auto">
        {data.map(({ id, kind, at, seconds, detail }) => (
          <li key={id} className="flex justify-between gap-4 py-1.5">
            <span>
              {signalKinds[kind] ?? kind}
              {seconds !== null && `, for ${seconds} s`}
              {detail && <span className="text-muted-foreground"> · {detail}</span>}
            </span>
            <time className="shrink-0 text-muted-foreground tabular-nums">{exactMoment(at)}</time>
          </li>
        ))}
      </ol>
      <Notice className="col-span-2">
        These are facts and no proof. A message, a screen reader or a second screen looks the same.
      </Notice>
      <Field label="What you make of it">
        <Select
          value={status}
          onValueChange={setStatus}
          options={filters.filter(({ value }) => value !== 'pending')}
        />
      </Field>
      <Field label="Risk">
        <Select value={level} onValueChange={setLevel} options={optionsOf(riskLevels)} />
      </Field>
      <Field label="Note" optional className="col-span-2">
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

/**
 * The answer of examora_signal_figures: signals counted by kind, attempts by review status and by
 * risk level.
 */
interface ProctoringAnalytics {
  types: { type: string; count: number }[]
  /**
   * Partial, because a status or level that no attempt has may be absent; readers take it as 0.
   */
  statuses: Partial<Record<string, number>>
  levels: Partial<Record<string, number>>
}

/**
 * Draws the workspace's counts as they come from the database, adding up just the total. It does
 * not depend on which rows the list has loaded.
 */
function ProctoringAnalyticsTab() {
  const { workspaceId } = useExamora()
  const { data } = useFigures<ProctoringAnalytics>(
    'examora_signal_figures',
    { p_workspace_id: workspaceId },
    ['examora_invitations'],
  )
  // Nothing is drawn before the figures are there, so the code below may read `data` without
  // further checks.
  if (!data) return null
  // The total adds signals, not attempts: 4 times leaving the page and 2 times pasting give 6,
  // even if one candidate did it all. The pie goes through riskLevels rather than the answer,
  // which keeps its order fixed and gives a level without attempts the value 0.
  return (
    <>
      <FigureRow>
        <Figure label="Total Violations" value={sum(data.types.map(({ count }) => count))} />
        <Figure label="Pending Review" value={data.statuses.pending ?? 0} />
        <Figure label="Confirmed Cheating" value={data.statuses.confirmed ?? 0} />
      </FigureRow>
      <div className="@container">
        <div className="grid @3xl:grid-cols-2 gap-3">
          <ChartCard
            title="Violations by Type"
            kind="bar"
            xKey="type"
            hideLegend
            data={data.types.map(({ type, count }) => ({ type: signalKinds[type], count }))}
            series={[{ key: 'count', label: 'Count' }]}
          />
          <ChartCard
            title="Risk Level Distribution"
            description="As people judged them"
            kind="pie"
            xKey="name"
            data={Object.entries(riskLevels).map(([key, { label }]) => ({
              name: label,
              value: data.levels[key] ?? 0,
            }))}
            series={[{ key: 'value', label: 'Attempts' }]}
          />
        </div>
      </div>
    </>
  )
}
