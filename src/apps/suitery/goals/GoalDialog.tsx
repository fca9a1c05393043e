/*
 * Creates or edits an objective or a key result in one form. Its fields start from the opened goal
 * or, for a new one, from the parent, the selected cycle and the user's role, and then live in
 * local state until they are submitted. The figures of a key result are read again on each render,
 * so the progress field shows the percentage they give at once. Submitting gathers the fields into
 * one set of values, leaves out what this user may not place or this kind of goal does not have,
 * and hands them to saveGoal beside the goal as it stood when the dialog opened.
 */
import { useState } from 'react'
import { Combobox } from '#core/ui/Combobox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { numberText, typedNumber } from '#lib/number.ts'
import { optionsOf } from '#lib/optionsOf.ts'
import { measuredProgress } from '#lib/organizations/goals.ts'
import { type Goal, saveGoal } from '../records/goals.ts'
import { goalStatuses } from './goalLooks.ts'
import { KeyResultSuggestions } from './KeyResultSuggestions.tsx'
import type { GoalPlace } from './useGoalPlace.ts'

interface GoalDialogProps {
  place: GoalPlace
  /** The goal that is edited. */
  opened?: Goal
  /** The objective that a new key result belongs to. */
  parent?: Goal
  onClose: () => void
}

/** An objective, or a key result of one. */
export function GoalDialog({ place, opened, parent, onClose }: GoalDialogProps) {
  const { state, cycles, selectedCycle, canManage } = place
  const { organization, members, teams, ledTeams, isOrgAdmin, userId } = state
  // A new key result is known by the parent passed in, an edited one by its own parent id, so a
  // caller that edits one need not pass its objective. The flag decides the wording, the figure
  // fields and whether a cycle is saved.
  const isResult = Boolean(parent ?? opened?.parent_goal_id)
  // A key result starts in its objective's team. Where there is none, an organization admin starts
  // with the whole organization, which the empty value stands for, and others with the first team
  // they lead.
  const usualTeam = parent?.team_id ?? (isOrgAdmin ? '' : (ledTeams[0] ?? ''))
  // Its list is kept in step: what a check-in tells meanwhile is nobody's change here.
  const [before] = useState(opened)
  // React reads these starting values on the first render only, so a later change to the opened
  // goal or the selected cycle does not overwrite what is being typed. To show another goal, the
  // dialog has to be mounted anew.
  const [title, setTitle] = useState(opened?.title ?? '')
  const [description, setDescription] = useState(opened?.description ?? '')
  const [status, setStatus] = useState(opened?.status ?? 'not_started')
  const [progress, setProgress] = useState(String(opened?.progress ?? 0))
  // Whoever looks after an objective checks in on its key results.
  const [owner, setOwner] = useState((opened ?? parent ?? { owner_id: userId }).owner_id ?? '')
  // An opened goal without a team keeps that, as the empty value. Chaining ?? down to the usual
  // team would move such a goal into a team on the next save. The cycle below follows the same
  // pattern.
  const [team, setTeam] = useState(opened ? (opened.team_id ?? '') : usualTeam)
  const [cycle, setCycle] = useState(opened ? (opened.cycle_id ?? '') : (selectedCycle?.id ?? ''))
  const [due, setDue] = useState(opened?.due_date ?? selectedCycle?.end_date ?? null)
  const [target, setTarget] = useState(numberText(opened?.target_value))
  // Undefined means that nobody has stated a starting figure, which is so only for a new goal; a
  // start is then worked out further down. An opened goal with no stored start counts as starting
  // at 0, so its start is not guessed from the other figures.
  const [typedStart, setStart] = useState(opened && numberText(opened.start_value ?? 0))
  const [current, setCurrent] = useState(numberText(opened?.current_value))
  const [unit, setUnit] = useState(opened?.unit ?? '')
  // Has to stay below the hooks: React needs the same hooks in the same order on each render,
  // whether or not there is an organization.
  if (!organization) return null

  // Its owner keeps a goal up to date; whose it is, is for others to say.
  const mayPlace = !opened || canManage(opened)
  // An objective with key results takes its progress from them, so the field is locked and save
  // leaves progress out of the values altogether.
  const followsResults = (opened?.key_results.length ?? 0) > 0
  // Both are compared with null below and not tested for truth, because 0 is a proper figure: a
  // target of 0 open complaints still gives a measured progress.
  const [now, aim] = [typedNumber(current), typedNumber(target)]
  // What should fall has begun where it stands now, until somebody says otherwise.
  const start = typedStart ?? (now !== null && aim !== null && aim < now ? current : '0')
  // Without both figures this stays undefined and the progress is typed by hand. With 40 now, a
  // target of 10 and no start typed, the start is 40 and follows the current figure while that is
  // edited; with 10 now and a target of 40 it is 0. Typing into the start field ends the guessing.
  const measured =
    isResult && now !== null && aim !== null
      ? measuredProgress(typedNumber(start) ?? 0, now, aim)
      : undefined

  const save = async () => {
    // Written as a negated range so that NaN is refused as well: it fails both comparisons, while
    // a test for below 0 or above 100 would let it pass. The range is checked before rounding, so
    // 100.4 is refused and 99.6 is saved as 100.
    if (!(Number(progress) >= 0 && Number(progress) <= 100)) return { progress: 'From 0 to 100.' }
    // Spreading false adds no keys, so a part whose condition fails is absent, not null. Someone
    // who may not place the goal therefore sends nothing about owner, team or cycle and cannot
    // clear them by saving. Blank text and the empty choice of a list become null.
    const values = {
      title: title.trim(),
      description: description.trim() || null,
      status,
      due_date: due,
      ...(!followsResults && { progress: Math.round(Number(progress)) }),
      ...(isResult && {
        start_value: typedNumber(start),
        target_value: aim,
        current_value: now,
        unit: unit.trim() || null,
      }),
      ...(mayPlace && {
        owner_id: owner || null,
        team_id: team || null,
        ...(!isResult && { cycle_id: cycle || null }),
      }),
    }
    // For a new goal the first argument is undefined. The parent id goes along only when a parent
    // was passed, so an edit without one says nothing about where the key result belongs.
    await saveGoal(before, {
      organization_id: organization.id,
      ...(parent && { parent_goal_id: parent.id }),
      ...values,
    })
  }

  const noun = isResult ? 'key result' : 'objective'
  return (
    <FormDialog
      isAdaptive
      title={opened ? `Edit ${noun}` : `New ${noun}`}
      submitLabel={opened ? 'Save' : 'Create'}
      description={parent && `For “${parent.title}”`}
      canSubmit={title.trim() !== ''}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Title" name="title" className="col-span-2">
        <Input name="title" value={title} onValueChange={setTitle} />
      </Field>
      <Field label="Description" name="description" optional className="col-span-2">
        <Textarea
          name="description"
          value={description}
          onChange={(event) => setDescription(event.target.value)}
        />
      </Field>
      <Field label="Owner">
        <Combobox
          disabled={!mayPlace}
          value={owner}
          onValueChange={setOwner}
          options={[
            { value: '', text: 'Nobody yet' },
            ...members.map(({ user_id, profile }) => ({ value: user_id, text: profile.name })),
          ]}
        />
      </Field>
      <Field label="Team">
        <Select
          disabled={!mayPlace}
          value={team}
          onValueChange={setTeam}
          options={[
            ...(isOrgAdmin || !mayPlace ? [{ value: '', label: 'Whole organization' }] : []),
            ...teams
              .filter(({ id }) => ledTeams.includes(id) || id === team)
              .map(({ id, name, icon }) => ({ value: id, label: `${icon ?? ''} ${name}`.trim() })),
          ]}
        />
      </Field>
      <Field label="Status">
        <Select value={status} onValueChange={setStatus} options={optionsOf(goalStatuses)} />
      </Field>
      <Field
        label="Progress"
        name="progress"
        help={
          followsResults
            ? 'The average of its key results.'
            : measured !== undefined
              ? 'Worked out from its figures.'
              : undefined
        }
      >
        <NumericInput
          name="progress"
          suffix="%"
          disabled={followsResults || measured !== undefined}
          value={measured === undefined ? progress : String(measured)}
          onChange={setProgress}
        />
      </Field>
      <Field label="Due" optional>
        <DatePicker value={due} onValueChange={setDue} />
      </Field>
      {isResult ? (
        <>
          <Field label="Unit" optional>
            <Input value={unit} placeholder="customers, $, %" onValueChange={setUnit} />
          </Field>
          <Field label="Started from">
            <NumericInput step="0.01" value={start} onChange={setStart} />
          </Field>
          <Field label="Now" optional>
            <NumericInput step="0.01" value={current} onChange={setCurrent} />
          </Field>
          <Field label="Target" optional>
            <NumericInput step="0.01" value={target} onChange={setTarget} />
          </Field>
        </>
      ) : (
        <Field label="Cycle">
          <Select
            disabled={!mayPlace}
            value={cycle}
            onValueChange={setCycle}
            options={[
              { value: '', label: 'None' },
              ...cycles.map(({ id, name }) => ({ value: id, label: name })),
            ]}
          />
        </Field>
      )}
      {opened && !isResult && mayPlace && (
        <KeyResultSuggestions
          place={place}
          objective={opened}
          title={title}
          description={description}
        />
      )}
    </FormDialog>
  )
}
