/*
 * Lets somebody record a check-in on a goal, with progress, confidence and three optional texts. A
 * key result with a target is measured: a figure is typed and the percentage follows from it. Any
 * other goal gets a slider, which is locked when the goal has key results of its own. On submit,
 * createCheckin receives the goal and one set of values, whichever way the progress was entered.
 */
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { OptionCardPicker } from '#core/ui/OptionCardPicker.tsx'
import { Slider } from '#core/ui/Slider.tsx'
import { numberText, typedNumber } from '#lib/number.ts'
import { measuredProgress } from '#lib/organizations/goals.ts'
import { createCheckin, type Goal } from '../records/goals.ts'
import { confidenceScale } from './goalLooks.ts'

/** The weekly word on a goal: how far it is, and how sure one is of it. */
export function CheckinDialog({ goal, onClose }: { goal: Goal; onClose: () => void }) {
  // The goal only provides the starting values; if it changes while the dialog is open, the
  // entries stay as they are.
  const [progress, setProgress] = useState(goal.progress)
  const [confidence, setConfidence] = useState(goal.confidence ?? 'on_track')
  const [note, setNote] = useState('')
  const [blockers, setBlockers] = useState('')
  const [next, setNext] = useState('')
  const { start_value: start, current_value: current, target_value: target, unit } = goal
  // Kept as text, so that a half-typed or emptied figure can stand in the field.
  const [figure, setFigure] = useState(numberText(current))
  // Both conditions count: a goal without a parent uses the slider even if it has a target.
  const isMeasured = goal.parent_goal_id !== null && target !== null
  const now = typedNumber(figure)
  // A figure that cannot be read leaves the progress where it was, and null is then sent as the
  // current value. A missing start counts as 0, here and in the help text.
  const reached =
    isMeasured && now !== null ? measuredProgress(start ?? 0, now, target) : goal.progress
  // Progress cannot be moved by hand then, so the check-in repeats the goal's own value.
  // Confidence and texts can still be given.
  const followsResults = goal.key_results.length > 0
  // Called as a function and not used as a component. A component defined in here would be a new
  // type on each render, and its textarea would lose focus with every letter.
  const text = (label: string, value: string, onChange: (text: string) => void) => (
    <Field label={label} optional className="col-span-2">
      <Textarea value={value} onChange={(event) => onChange(event.target.value)} />
    </Field>
  )
  return (
    <FormDialog
      isAdaptive
      title="Check in"
      description={goal.title}
      onSubmit={async () => {
        // Texts of nothing but blanks are sent as null, and so is the current value of a goal that
        // is not measured.
        await createCheckin(goal, {
          progress_snapshot: isMeasured ? reached : progress,
          current_value: isMeasured ? now : null,
          confidence,
          note: note.trim() || null,
          blockers: blockers.trim() || null,
          next_steps: next.trim() || null,
        })
      }}
      onClose={onClose}
    >
      {isMeasured ? (
        <Field
          label={unit ? `Now, in ${unit}` : 'Now'}
          className="col-span-2"
          help={`${reached}% of the way from ${writeFigure(start ?? 0)} to ${writeFigure(target)}`}
        >
          <NumericInput step="0.01" value={figure} onChange={setFigure} />
        </Field>
      ) : (
        <Field
          label={`Progress: ${progress}%`}
          className="col-span-2"
          help={followsResults ? 'The average of its key results. Check in on those.' : undefined}
        >
          <Slider
            aria-label="Progress"
            min={0}
            max={100}
            step={1}
            disabled={followsResults}
            value={progress}
            onValueChange={(value) => setProgress(Number(value))}
          />
        </Field>
      )}
      <div className="col-span-2">
        <p className="mb-1.5 font-medium">Confidence</p>
        <OptionCardPicker
          aria-label="Confidence"
          columns={4}
          compact
          value={confidence}
          onChange={setConfidence}
          options={Object.entries(confidenceScale).map(([value, { label, icon }]) => ({
            value,
            label,
            icon,
          }))}
        />
      </div>
      {text('Note', note, setNote)}
      {text('Blockers', blockers, setBlockers)}
      {text('Next Steps', next, setNext)}
    </FormDialog>
  )
}
