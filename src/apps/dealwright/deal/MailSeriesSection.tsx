/*
 * Starts and stops a series of follow-up e-mails for an open deal. While a series runs, its name
 * and a stop button are all there is. Otherwise a series is picked from the settings or drafted by
 * AI, and either way it lands in the `series` state, which opens `SeriesDialog`. There the steps
 * can be edited before `start` hands them to the database. Drafts are kept outside the component
 * by deal, goal and count, so asking for the same thing again can show the earlier answer.
 */
import { useQuery } from '@tanstack/react-query'
import { Square } from 'lucide-react'
import { useState } from 'react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { recentAnswers } from '#core/ai/recentAnswers.ts'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { type AnswerOf, callDatabase, callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { counted } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import type { Activity, Deal, Stage } from '#lib/deals/deal.ts'
import type { MailSeries } from '#lib/deals/dealSettings.ts'
import { useCrm } from '../records/crm.ts'
import { mailStepsProblem } from '../settings/MailSteps.tsx'
import { dealSummary } from './dealSummary.ts'

interface MailSeriesSectionProps {
  deal: Deal
  stages: readonly Stage[]
  activities: readonly Activity[]
}

type Drafted = AnswerOf<'dealwright-email-sequence'>['sequence']
/**
 * Lives outside the component, so a draft outlasts the closing of this section.
 */
const kept = recentAnswers<Drafted>()

/**
 * Each text is both the label in the menu and the `sequenceGoal` sent with the request, so
 * rewording one also changes what the AI is asked for.
 */
const goals = [
  'Reach the next stage',
  'Arrange a meeting',
  'Get our proposal answered',
  'Break a long silence',
]

/**
 * Reads the active series of one deal. The `limit(1)` matters because `maybeSingle` reports an
 * error when several rows come back; when there is none it gives null. The table name here is the
 * one that starting and stopping list under `changes`, so the three belong together.
 */
const runningSeries = (dealId: string) =>
  tableQuery({
    key: ['dealwright-series', dealId],
    tables: ['dealwright_runs'],
    read: async () =>
      dataOf(
        await supabase
          .from('dealwright_runs')
          .select('id, name, due_at')
          .match({ deal_id: dealId, kind: 'sequence', status: 'active' })
          .limit(1)
          .maybeSingle(),
      ),
  })

/** Mails that follow each other by themselves, until the customer answers or the deal closes. */
export function MailSeriesSection({ deal, stages, activities }: MailSeriesSectionProps) {
  const { settings, workspaceId = '' } = useCrm()
  // Undefined until the first read is done, which is treated like a deal without a running series.
  const running = useQuery(runningSeries(deal.id)).data
  // Whatever is set here opens the dialog, and undefined closes it. Nothing is stored or sent by
  // setting it.
  const [series, setSeries] = useState<MailSeries>()
  const isAiReady = useAiReady()
  const [order, setOrder] = useState({ sequenceGoal: goals[0]!, stepCount: 4 })
  // A draft consists of steps alone, so it gets a fresh id and a general name to have the same
  // shape as a series from the settings.
  const show = ({ steps }: Drafted) =>
    setSeries({ id: crypto.randomUUID(), name: 'Follow-up', steps })
  // Holds what was asked for but nothing of the deal's content. A later change to the deal
  // therefore leads to the same key and the same kept draft, while another goal or count leads to
  // a new request.
  const keyOf = (asked: typeof order) => [deal.id, asked.sequenceGoal, asked.stepCount].join('-')
  // The order travels with the call as `asked` and comes back with the answer. The draft is thus
  // kept under the goal and count it was written for, even if the menus have been changed in the
  // meantime.
  const writing = useAiCall(
    (asked: typeof order, signal) =>
      callFunction(
        'dealwright-email-sequence',
        { workspaceId, deal: dealSummary(deal, stages, activities), ...asked },
        signal,
      ),
    ({ sequence }, asked) => {
      kept.keep(keyOf(asked), sequence)
      show(sequence)
    },
  )
  // Has to stay below the hooks, as does the return for a running series: React needs the same
  // hooks at each render, also when the deal closes or a series starts while this is on screen.
  if (deal.outcome !== 'open') return null
  // Gives its promise back so that the dialog can wait for the outcome before it closes.
  const start = (chosen: MailSeries) =>
    write({
      run: () =>
        callDatabase('dealwright_start_sequence', {
          p_deal_id: deal.id,
          p_sequence: { ...chosen },
        }),
      changes: ['dealwright_runs'],
      success: `${counted(chosen.steps.length, 'e-mail')} will be sent, one after the other`,
    })
  if (running) {
    return (
      <p className="flex items-center gap-2">
        <span className="min-w-0 flex-1">
          “{running.name || 'E-mails'}” runs until your customer answers.
        </span>
        <Button
          variant="outline"
          size="sm"
          onClick={() =>
            write({
              // Stops by deal, not by the id of the run that was read above.
              run: () => callDatabase('dealwright_stop_sequence', { p_deal_id: deal.id }),
              changes: ['dealwright_runs'],
            })
          }
        >
          <Square aria-hidden /> Stop
        </Button>
      </p>
    )
  }
  return (
    <div className="flex flex-col gap-2">
      <div className="flex flex-wrap gap-2">
        {settings.followUpSequences.length > 0 && (
          <Select
            size="sm"
            value={null}
            aria-label="Sequence"
            placeholder="Sequence"
            className="w-44"
            onValueChange={(id) =>
              setSeries(settings.followUpSequences.find((each) => each.id === id))
            }
            options={settings.followUpSequences.map(({ id, name }) => ({ value: id, label: name }))}
          />
        )}
        {isAiReady && (
          <>
            <Select
              size="sm"
              aria-label="What the e-mails are for"
              className="w-56"
              value={order.sequenceGoal}
              onValueChange={(sequenceGoal) => setOrder({ ...order, sequenceGoal })}
              options={goals.map((goal) => ({ value: goal, label: goal }))}
            />
            <Select
              size="sm"
              aria-label="How many e-mails"
              className="w-28"
              value={String(order.stepCount)}
              onValueChange={(count) => setOrder({ ...order, stepCount: Number(count) })}
              options={[1, 2, 3, 4, 5, 6, 7, 8].map((count) => ({
                value: String(count),
                label: counted(count, 'e-mail'),
              }))}
            />
          </>
        )}
        <AiButton
          variant="outline"
          size="sm"
          call={writing}
          onClick={() => {
            // A kept draft opens at once without a new call. The success handler of `writing` does
            // the same for a new one, after keeping it.
            const recent = kept.find(keyOf(order))
            if (recent) show(recent)
            else writing.run(order)
          }}
        >
          Draft follow-ups
        </AiButton>
      </div>
      <AiNotice call={writing} />
      {series && (
        <SeriesDialog series={series} onStart={start} onClose={() => setSeries(undefined)} />
      )}
    </div>
  )
}

interface SeriesDialogProps {
  series: MailSeries
  onStart: (series: MailSeries) => Promise<unknown>
  onClose: () => void
}

/** Nothing goes out before its author has read it. */
function SeriesDialog({ series, onStart, onClose }: SeriesDialogProps) {
  // Edits go into this copy, so neither the settings nor a kept draft changes. The copy is taken
  // when the dialog opens; closing removes the dialog, and the next series starts from its own
  // steps.
  const [steps, setSteps] = useState(series.steps)
  // Worked out anew at each render, so the message follows the typing. As long as there is one, it
  // stands in the footer and Start is disabled. Once started, the dialog closes on success; on a
  // rejection it stays open with the edits intact.
  const problem = mailStepsProblem(steps)
  // Replaces one step by a changed copy and passes on the others as they are. Steps are found by
  // their position, which works because this dialog doesn't add, remove or move any.
  const change = (index: number, changed: Partial<(typeof steps)[number]>) =>
    setSteps(steps.map((step, i) => (i === index ? { ...step, ...changed } : step)))
  return (
    <Dialog
      open
      size="lg"
      title={series.name}
      description="Read them before they go out. They end when your customer answers."
      onOpenChange={onClose}
    >
      <DialogBody className="flex flex-col gap-5">
        {steps.map((step, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the steps keep their places
          <section key={i} className="flex flex-col gap-2">
            <h2 className="font-medium">
              {step.delayDays === 0 ? 'At once' : `After ${counted(step.delayDays, 'day')}`}
            </h2>
            <Field label="Subject">
              <Input
                value={step.subject}
                onChange={({ target }) => change(i, { subject: target.value })}
              />
            </Field>
            <Field label="Text">
              <Textarea
                rows={6}
                value={step.body}
                onChange={({ target }) => change(i, { body: target.value })}
              />
            </Field>
          </section>
        ))}
      </DialogBody>
      <DialogFooter>
        {problem && <p className="mr-auto text-muted-foreground">{problem}</p>}
        <Button
          disabled={Boolean(problem)}
          onClick={() => onStart({ ...series, steps }).then(onClose, () => {})}
        >
          Start
        </Button>
      </DialogFooter>
    </Dialog>
  )
}
