/*
 * Holds the form for one activity and writes it together with its effect on the investor. The
 * fields live in a draft, from which the status, the usual title and the need for an amount are
 * worked out on each render. Saving checks first, then writes the activity, then updates the
 * investor's sums through recordMoney and correctMoney. Deleting takes the money back in the same
 * way as moving the entry to somebody else.
 */
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { ChoiceInput } from '#core/ui/ChoiceInput.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { changesOf } from '#lib/changes.ts'
import type { FundraiseActivity, FundraiseInvestor } from '#lib/fundraising/records.ts'
import { numberText, typedNumber } from '#lib/number.ts'
import { activityTypes } from '../parts/styles.ts'
import { useFundraiseState } from '../records/fundraise.ts'
import { meetingStatus } from './meetingStatus.ts'
import { correctMoney, moneyWords, recordMoney } from './recordedMoney.ts'

interface ActivityDialogProps {
  /** The one to change; a new one without it. */
  activity?: FundraiseActivity
  /**
   * Presets for a new entry; with an activity given, its own investor and type win.
   */
  investorId?: string
  type?: string
  onClose: () => void
}

/**
 * Only these types have a time, minutes and a place, and only they may lie in the future.
 */
const meetingTypes = ['meeting', 'video_call', 'call', 'coffee']
const typeOptions = Object.entries(activityTypes).map(([value, { label }]) => ({ value, label }))
const feelings = [
  { value: '', label: 'Not said' },
  { value: 'positive', label: 'Positive' },
  { value: 'neutral', label: 'Neutral' },
  { value: 'negative', label: 'Negative' },
]

/** What an entry is called without a title of its own. */
const titleOf = (type: string, investor?: FundraiseInvestor) =>
  [activityTypes[type]?.label ?? type, investor?.firm ?? investor?.name].filter(Boolean).join(' — ')

/**
 * Logs what happened with an investor, or plans a meeting: whatever lies ahead is one. What was committed or wired counts
 * for the investor for as long as it stands here.
 */
export function ActivityDialog({ activity, investorId, type, onClose }: ActivityDialogProps) {
  const state = useFundraiseState()
  const { investors, investorOf, today, activeRound } = state
  // A title that equals the usual one is shown as blank. It then follows along when the type or
  // investor changes, instead of staying behind as a title of its own.
  const [draft, setDraft] = useState({
    investorId: activity?.investorId ?? investorId ?? '',
    type: activity?.type ?? type ?? 'call',
    title:
      !activity || activity.title === titleOf(activity.type, investorOf(activity.investorId))
        ? ''
        : activity.title,
    summary: activity?.summary ?? '',
    date: activity?.date ?? today,
    time: activity?.details?.time ?? '',
    minutes: numberText(activity?.details?.minutes),
    location: activity?.details?.location ?? '',
    sentiment: activity?.details?.sentiment ?? '',
    outcome: activity?.details?.outcome ?? '',
  })
  // Kept as text, apart from the draft. It survives a switch to a type without money, but is then
  // ignored on saving.
  const [amount, setAmount] = useState(numberText(activity?.amount))
  const [followUp, setFollowUp] = useState<string | null>(null)
  const set = (change: Partial<typeof draft>) => setDraft((before) => ({ ...before, ...change }))

  const investor = investorOf(draft.investorId)
  const isMeeting = meetingTypes.includes(draft.type)
  // Hours and minutes of the local time, such as "14:05" from "14:05:09 GMT+0200". It is read anew
  // on each render, so the status can change while the dialog is open.
  const clock = new Date().toTimeString().slice(0, 5)
  // Whatever is not a meeting has already happened. For meetings, the day and time in the draft
  // are weighed against now.
  const status = isMeeting ? meetingStatus(draft, { today, clock }, activity) : 'completed'
  const isPlanned = status === 'scheduled'
  // Tests for undefined, so a recorded amount of 0 counts as money too.
  const hasMoney = activity?.amount !== undefined
  // A sum was entered since that says what came of it.
  const isTold = activity?.details?.amount !== undefined
  // What was sent and answered stands as it was. What came of it can be added.
  const isLetter = activity?.details?.letter !== undefined
  // Undefined hides the amount field and keeps the amount out of saving. That happens without an
  // investor, for types without money words, and once the outcome was told.
  const money = investor && !isTold ? moneyWords[draft.type] : undefined
  const usualTitle = titleOf(draft.type, investor)

  // Returns an object keyed by a field's name when something is wrong, before anything is written;
  // otherwise it returns nothing.
  const save = () => {
    // Today itself passes; only a later day is refused.
    if (draft.date > today && !isMeeting) return { date: 'Only meetings can lie ahead.' }
    const { time, minutes, location, sentiment, outcome, ...own } = draft
    const paid = (money && typedNumber(amount)) ?? undefined
    // An entry that carried a sum can't lose it by blanking the field, as the investor's total
    // would then have no amount to be corrected to.
    if (hasMoney && money && paid === undefined)
      return { amount: 'Enter the amount, or delete the entry.' }
    // Always false for a new entry, as there is no activity to compare with.
    const isSame = activity?.type === own.type && activity.investorId === investor?.id
    // Money is recorded afresh for a new entry, for one that changed its type or investor, and for
    // one that gets its first amount. Changing 100 to 150 on the same entry is none of these:
    // nothing is recorded here, and correctMoney below gets the 150.
    const recorded =
      investor && (!isSame || (!hasMoney && paid !== undefined))
        ? recordMoney(own.type, investor, paid)
        : undefined
    // The order of the spreads matters. Old details come first so that those without a field here
    // survive, then formerStage is cleared, and only then may the new recording set its own.
    // Emptied fields become undefined instead of staying as empty text.
    const details = {
      ...activity?.details,
      // What followed from it elsewhere is taken back there.
      ...(!isSame && { formerStage: undefined }),
      ...recorded?.details,
      time: time || undefined,
      minutes: typedNumber(minutes) ?? undefined,
      location: location || undefined,
      sentiment: sentiment || undefined,
      outcome: outcome || undefined,
    }
    const values = {
      ...own,
      investorId: own.investorId || undefined,
      title: isLetter ? own.title : own.title.trim() || usualTitle,
      status,
      amount: paid,
      details,
    }
    if (activity) {
      // Nothing is written when no value differs. The investor is still corrected below, as that
      // hangs on the money and not on this comparison.
      const changed = changesOf(activity, values)
      if (changed) state.updateActivity({ id: activity.id, ...changed }, activity)
      // The investor the entry belonged to before this edit, who may differ from the one now
      // chosen.
      const owner = investorOf(activity.investorId)
      if (hasMoney && owner) {
        // What remains with the former owner: the new amount if type and investor stayed, nothing
        // if either changed.
        const left = isSame ? paid : undefined
        change(owner.id, correctMoney(activity, owner, state.activitiesOf(owner.id), left))
      }
      if (recorded && investor) change(investor.id, recorded.changed)
      return
    }
    state.addActivity(values)
    if (investor) {
      // Money and follow-up go in one update. Only new entries offer the follow-up date, so the
      // branch for editing has no need of it.
      change(investor.id, { ...recorded?.changed, ...(followUp && { nextFollowUpDate: followUp }) })
    }
  }
  // Skips the update when there is nothing to change. Saving may use this constant although it is
  // declared further down, because it runs on submit, after the whole render.
  const change = (id: string, changed: object) => {
    if (Object.keys(changed).length) state.updateInvestor({ id, ...changed })
  }
  const remove = () => {
    if (!activity) return
    const owner = investorOf(activity.investorId)
    state.removeActivity(activity.id)
    // Leaving out the last argument means that nothing of the sum remains, as when the entry moves
    // to another investor.
    if (owner) change(owner.id, correctMoney(activity, owner, state.activitiesOf(owner.id)))
    onClose()
  }

  return (
    <FormDialog
      title={activity ? 'Edit activity' : 'Log activity'}
      submitLabel={activity ? 'Save' : isPlanned ? 'Plan meeting' : 'Log activity'}
      aside={
        activity &&
        !isLetter && (
          <Button variant="ghost" className="text-destructive" onClick={remove}>
            Delete
          </Button>
        )
      }
      onSubmit={async () => save()}
      onClose={onClose}
    >
      <Field label="What">
        <Select
          value={draft.type}
          disabled={isTold || isLetter}
          onValueChange={(next) => set({ type: next })}
          options={typeOptions}
        />
      </Field>
      <Field label="Investor" optional>
        <ChoiceInput
          value={draft.investorId || null}
          disabled={isTold || isLetter}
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
          readOnly={isLetter}
          placeholder={usualTitle}
          onChange={({ target }) => set({ title: target.value })}
        />
      </Field>
      <Field label="Day" name="date" help={isPlanned ? 'It will be planned.' : undefined}>
        <DatePicker
          value={draft.date}
          disabled={isLetter}
          onValueChange={(day) => set({ date: day ?? today })}
        />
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
        <Field
          label={money.label}
          name="amount"
          optional={!hasMoney}
          help={hasMoney ? undefined : money.help}
        >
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
      <Field label={isLetter ? 'Text' : 'Notes'} optional={!isLetter} className="col-span-2">
        <Textarea
          value={draft.summary}
          readOnly={isLetter}
          onChange={({ target }) => set({ summary: target.value })}
        />
      </Field>
    </FormDialog>
  )
}
