/*
 * Keeps the plans by which a new domain sends more from day to day, and draws the days of a chosen
 * plan. The register carries the form, its limits and the status moves. Its one action hands the
 * plan to the component's state, which opens the schedule dialog. The volumes shown there are
 * computed from the plan each time, then matched with the logged days.
 */
import { ChartSpline, Flame } from 'lucide-react'
import { useState } from 'react'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { Chart } from '#core/ui/ChartCard.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { utcToday } from '#lib/day.ts'
import { buildWarmupSchedule, warmupStrategies } from '#lib/marketing/warmUp.ts'
import { isObject, readList, readNumber } from '#lib/read.ts'
import { asDomain, domainMistake, type Plan, plans } from './domains.ts'

/**
 * The shared strategies call their explanation description, while the choices of this field carry
 * it as detail.
 */
const strategies = warmupStrategies.map(({ value, label, description }) => ({
  value,
  label,
  detail: description,
}))

/**
 * Makes a check for a field: undefined accepts the text, a message refuses it. Both ends are
 * included, so between(1, 365) takes 1 and 365 but not 0 or 366. Text that is no number becomes
 * NaN, fails both comparisons and gets the message. Empty text counts as 0, which passes from 0 to
 * 100 but not from 1 upwards.
 */
const between = (least: number, most: number) => (text: string) =>
  Number(text) >= least && Number(text) <= most
    ? undefined
    : `Enter ${least} to ${writeFigure(most)}.`

/**
 * Takes the callback that shows a schedule, since the register is made outside the component.
 * Among the statuses, from names where a move may begin: a draft or paused plan can become active,
 * an active one can be paused, and only a paused one can be given up.
 */
const registerWith = (showSchedule: (plan: Plan) => void) =>
  defineRegister<Plan>({
    id: 'warmup',
    noun: 'plan',
    icon: Flame,
    hint: 'A new domain sends a little more each day, until receivers know it. A plan says how much.',
    records: {
      ...plans,
      // Stores the name as asDomain returns it, the same function the domain list applies when a
      // domain is added.
      add: (row: Plan) => plans.add({ ...row, sender_domain: asDomain(row.sender_domain) }),
      // A change without a domain, such as a new name for the plan, passes through as it is.
      // Running asDomain regardless would put a sender_domain into changes that never had one.
      update: (change: Partial<Plan> & { id: string }) =>
        plans.update({
          ...change,
          ...(change.sender_domain && { sender_domain: asDomain(change.sender_domain) }),
        }),
    },
    removal: 'Its domain goes on with the usual steps.',
    fields: [
      { key: 'name', label: 'Name', required: true },
      {
        key: 'sender_domain',
        label: 'Domain',
        required: true,
        width: 170,
        check: domainMistake,
      },
      { key: 'sender_ip', label: 'IP address', list: 'more' },
      {
        key: 'strategy',
        label: 'Curve',
        kind: 'choice',
        choices: strategies,
        initial: 'linear',
        width: 120,
      },
      {
        key: 'start_date',
        label: 'Begins',
        kind: 'day',
        initial: utcToday,
        required: true,
        width: 120,
      },
      {
        key: 'total_days',
        label: 'Days',
        kind: 'number',
        initial: '30',
        required: true,
        width: 80,
        check: between(1, 365),
      },
      {
        key: 'daily_volume_start',
        label: 'On the first day',
        kind: 'number',
        initial: '50',
        required: true,
        width: 140,
        check: between(1, 10_000_000),
      },
      {
        key: 'daily_volume_target',
        label: 'On the last day',
        kind: 'number',
        initial: '5000',
        required: true,
        width: 140,
        check: between(1, 10_000_000),
      },
      {
        key: 'bounce_rate_threshold',
        label: 'Most that may come back (%)',
        kind: 'decimal',
        initial: '5',
        blank: 5,
        check: between(0, 100),
        list: 'more',
      },
      {
        key: 'complaint_rate_threshold',
        label: 'Most that may be reported (%)',
        kind: 'decimal',
        initial: '0.1',
        blank: 0.1,
        check: between(0, 100),
        list: 'more',
      },
      {
        key: 'auto_pause_on_threshold',
        label: 'Pause when more do',
        kind: 'flag',
        initial: true,
        list: false,
        help: 'Counted from the third one on.',
      },
      { key: 'notes', label: 'Notes', kind: 'long', list: 'more' },
    ],
    statuses: {
      column: 'status',
      values: {
        draft: { label: 'Draft', tone: 'neutral' },
        active: { label: 'Active', tone: 'success', verb: 'Start', from: ['draft', 'paused'] },
        paused: { label: 'Paused', tone: 'warning', verb: 'Pause', from: ['active'] },
        completed: { label: 'Completed', tone: 'primary' },
        failed: { label: 'Failed', tone: 'destructive', verb: 'Give up', from: ['paused'] },
      },
    },
    // Offered whatever the status, because it only opens a view and writes nothing.
    actions: (plan) => [
      {
        id: `warmup.show.${plan.id}`,
        label: 'Show its days',
        icon: ChartSpline,
        run: () => showSchedule(plan),
      },
    ],
  })

/** How much a new domain sends on each day. */
export default function WarmupPlans() {
  const { currentWorkspace } = useWorkspace()
  // Holds the plan itself, not its id, so an open dialog keeps showing the plan as it was when
  // chosen.
  const [shown, setShown] = useState<Plan>()
  // React keeps the setter the same for the component's lifetime, so the register can be made once
  // and hold on to it.
  const [register] = useState(() => registerWith(setShown))
  return (
    <>
      <RegisterView
        register={register}
        scopeId={currentWorkspace?.id}
        canEdit={reaches(currentWorkspace?.role, 'admin')}
      />
      {shown && <Schedule plan={shown} onClose={() => setShown(undefined)} />}
    </>
  )
}

function Schedule({ plan, onClose }: { plan: Plan; onClose: () => void }) {
  // The logs are checked entry by entry before use: whatever isn't an object is dropped, so
  // reading day below can't fail on a null. The number left is also the count of days done in the
  // description.
  const logs = readList(plan.day_logs).filter(isObject)
  const days = buildWarmupSchedule(plan).map(({ day, volume }) => {
    // Matched by day number and not by position, so logs for days 1 and 3 leave day 2 without one.
    // The comparison is strict, and the first of several logs for a day wins.
    const log = logs.find((each) => each.day === day)
    // Spreading undefined adds nothing, so a day without a log has no bounced field at all. A
    // logged day whose count can't be read gets 0.
    return { day, volume, ...(log && { bounced: readNumber(log.bounced, 0) }) }
  })
  // Always open, because the component is mounted only while a plan is shown. The only change it
  // can report is therefore closing, and onClose then takes it off the page.
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title={plan.name}
      description={`${plan.sender_domain}, ${logs.length} of ${plan.total_days} days done`}
      size="lg"
    >
      <DialogBody className="pb-5">
        <div className="flex h-72 flex-col">
          <Chart
            title="Mails a day"
            kind="bar"
            data={days}
            xKey="day"
            series={[{ key: 'volume', label: 'Mails a day' }]}
            hideLegend
          />
        </div>
      </DialogBody>
    </Dialog>
  )
}
