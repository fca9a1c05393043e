import { useState } from 'react'
import { ChoiceInput } from '#core/ui/ChoiceInput.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { changesOf } from '#lib/changes.ts'
import {
  type FundraiseActivity,
  type FundraiseInvestor,
  stageIndex,
} from '#lib/fundraising/records.ts'
import { numberText, tidy, typedNumber } from '#lib/number.ts'
import { activityTypes } from '../parts/styles.ts'
import { useFundraiseState } from '../records/fundraise.ts'

interface ActivityDialogProps {
  /** The one to change; a new one without it. */
  activity?: FundraiseActivity
  investorId?: string
  type?: string
  onClose: () => void
}

const meetingTypes = ['meeting', 'video_call', 'call', 'coffee']
const typeOptions = Object.entries(activityTypes).map(([value, { label }]) => ({ value, label }))
const feelings = [
  { value: '', label: 'Not said' },
  { value: 'positive', label: 'Positive' },
  { value: 'neutral', label: 'Neutral' },
  { value: 'negative', label: 'Negative' },
]

/**
 * Logs what happened with an investor, or plans a meeting: whatever lies ahead is one. What was committed or wired goes to
 * the investor's own amount at the same time.
 */
export function ActivityDialog({ activity, investorId, type, onClose }: ActivityDialogProps) {
  const state = useFundraiseState()
  const { investors, investorOf, today, activeRound } = state
  const [draft, setDraft] = useState({
    investorId: activity?.investorId ?? investorId ?? '',
    type: activity?.type ?? type ?? 'call',
    title: activity?.title ?? '',
    summary: activity?.summary ?? '',
    date: activity?.date ?? today,
    time: activity?.details?.time ?? '',
    minutes: numberText(activity?.details?.minutes),
    location: activity?.details?.location ?? '',
    sentiment: activity?.details?.sentiment ?? '',
    outcome: activity?.details?.outcome ?? '',
  })
  const [amount, setAmount] = useState('')
  const [followUp, setFollowUp] = useState<string | null>(null)
  const set = (change: Partial<typeof draft>) => setDraft((before) => ({ ...before, ...change }))

  const investor = investorOf(draft.investorId)
  const isMeeting = meetingTypes.includes(draft.type)
  const isPlanned = isMeeting && draft.date > today
  const money = !activity && investor && moneyOf(draft.type)
  const label = activityTypes[draft.type]?.label ?? draft.type
  const usualTitle = `${label}${investor ? ` — ${investor.firm ?? investor.name}` : ''}`

  const save = () => {
    if (draft.date > today && !isMeeting) return { date: 'Only meetings can lie ahead.' }
    const { time, minutes, location, sentiment, outcome, ...own } = draft
    const details = {
      ...activity?.details,
      time: time || undefined,
      minutes: typedNumber(minutes) ?? undefined,
      location: location || undefined,
      sentiment: sentiment || undefined,
      outcome: outcome || undefined,
    }
    const values = {
      ...own,
      investorId: own.investorId || undefined,
      title: own.title.trim() || usualTitle,
      status: isPlanned ? 'scheduled' : 'completed',
      details,
    }
    if (activity) {
      const changed = changesOf(activity, values)
      if (changed) state.updateActivity({ id: activity.id, ...changed }, activity)
      return
    }
    state.addActivity(values)
    if (!investor) return
    const paid = typedNumber(amount)
    const changed: Partial<FundraiseInvestor> = {
      ...(money &&
        paid !== null &&
        money.change(paid, investor.wiredAmount, investor.committedAmount)),
      ...(followUp && { nextFollowUpDate: followUp }),
    }
    const stage = stageAfter(draft.type, { ...investor, ...changed })
    if (stageIndex(stage) > stageIndex(investor.stage)) changed.stage = stage
    if (Object.keys(changed).length) state.updateInvestor({ id: investor.id, ...changed })
  }

  return (
    <FormDialog
      title={activity ? 'Edit activity' : 'Log activity'}
      submitLabel={activity ? 'Save' : isPlanned ? 'Plan meeting' : 'Log activity'}
      onSubmit={async () => save()}
      onClose={onClose}
    >
      <Field label="What">
        <Select
          value={draft.type}
          onValueChange={(next) => set({ type: next })}
          options={typeOptions}
        />
      </Field>
      <Field label="Investor" optional>
        <ChoiceInput
          value={draft.investorId || null}
          placeholder="Nobody in particular"
          onChange={(next) => set({ investorId: next })}
          choices={investors.map(({ id, name, firm }) => ({
            value: id,
            label: firm ? `${name}, ${firm}` : name,
          }))}
        />
      </Field>
      <Field label="Title" optional className="col-span-2">
        <Input
          value={draft.title}
          placeholder={usualTitle}
          onChange={({ target }) => set({ title: target.value })}
        />
      </Field>
      <Field label="Day" name="date" help={isPlanned ? 'It will be planned.' : undefined}>
        <DatePicker value={draft.date} onValueChange={(day) => set({ date: day ?? today })} />
      </Field>
      {isMeeting && (
        <>
          <Field label="Time" optional>
            <Input
              type="time"
              value={draft.time}
              onChange={({ target }) => set({ time: target.value })}
            />
          </Field>
          <Field label="Minutes" optional>
            <NumericInput value={draft.minutes} onChange={(minutes) => set({ minutes })} />
          </Field>
          <Field label="Place or link" optional>
            <Input
              value={draft.location}
              onChange={({ target }) => set({ location: target.value })}
            />
          </Field>
        </>
      )}
      {money && (
        <Field label={money.label} optional help={money.help}>
          <NumericInput currency={activeRound.currency} value={amount} onChange={setAmount} />
        </Field>
      )}
      {!isPlanned && !money && (
        <>
          <Field label="How did it feel?">
            <Select
              value={draft.sentiment}
              onValueChange={(sentiment) => set({ sentiment })}
              options={feelings}
            />
          </Field>
          <Field label="What came of it" optional>
            <Input
              value={draft.outcome}
              onChange={({ target }) => set({ outcome: target.value })}
            />
          </Field>
        </>
      )}
      {!activity && investor && (
        <Field label="Next follow-up" optional>
          <DatePicker value={followUp} min={today} onValueChange={setFollowUp} />
        </Field>
      )}
      <Field label="Notes" optional className="col-span-2">
        <Textarea value={draft.summary} onChange={({ target }) => set({ summary: target.value })} />
      </Field>
    </FormDialog>
  )
}

/** How far somebody has come by what was logged. Nobody is moved back by it. */
function stageAfter(type: string, { committedAmount = 0, wiredAmount = 0 }: FundraiseInvestor) {
  if (type === 'term_sheet_received') return 'term_sheet'
  if (type === 'commitment') return 'committed'
  if (type !== 'wire_received' || wiredAmount === 0) return ''
  return wiredAmount >= committedAmount ? 'wired' : 'committed'
}

/** What a commitment or a wire changes with its investor. A wire may be a part, and adds to what arrived. */
function moneyOf(type: string) {
  if (type === 'commitment') {
    return {
      label: 'Committed in all',
      help: 'Stands in place of what was committed before.',
      change: (amount: number) => ({ committedAmount: amount }),
    }
  }
  if (type !== 'wire_received') return undefined
  return {
    label: 'Arrived now',
    help: 'Added to what arrived before.',
    change: (amount: number, wired = 0, committed = 0) => {
      const wiredAmount = tidy(wired + amount)
      return { wiredAmount, ...(wiredAmount > committed && { committedAmount: wiredAmount }) }
    },
  }
}
