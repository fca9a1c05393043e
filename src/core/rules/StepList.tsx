/*
 * Edits the steps of a rule as a controlled list: no step is held in state here, and each change
 * leaves as a new array through onChange. StepList draws the frame, the buttons to move and
 * remove, and those to add; StepEditor draws what is inside a step. A question holds two lists of
 * steps, so StepEditor renders StepList again for each branch. A change deep down thus climbs one
 * level at a time, each level putting the new branch into its own step and that step into its own
 * list.
 */
import { ChevronDown, ChevronUp, Clock, GitBranch, Plus, Trash2, Zap } from 'lucide-react'
import type { ReactNode } from 'react'
import { ConditionList } from '#core/filters/ConditionList.tsx'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { ActStep, RuleStep } from '#lib/rules/ruleSteps.ts'
import { chosen, newStep, type RuleChoice, type RuleKinds } from './ruleKinds.ts'
import { SettingFields } from './SettingFields.tsx'
import { moveStep, removeStep, replaceStep } from './stepChanges.ts'

interface StepListProps {
  kinds: RuleKinds
  steps: readonly RuleStep[]
  /**
   * Gets the complete list, not just the step that changed.
   */
  onChange: (steps: RuleStep[]) => void
}

/** What a rule does, one step below the other. */
export function StepList({ kinds, steps, onChange }: StepListProps) {
  const { lacks = [], fields = [] } = kinds
  // Where an app can't run a second action, there is nothing to move, remove or add, and the one
  // step can only be edited.
  const isSingle = lacks.includes('second')
  // Actions are always on offer. Waiting and questions go together under "waiting", and a question
  // also needs at least one field to ask about: with no fields and nothing lacking, "Action" and
  // "Wait" remain.
  const offered = stepKinds.filter(
    ({ kind }) =>
      kind === 'act' || (!lacks.includes('waiting') && (kind === 'wait' || fields.length > 0)),
  )
  return (
    <div className="flex flex-col gap-2">
      <ol className="flex flex-col gap-2">
        {steps.map((step, place) => (
          <li key={step.id} className="rounded-md border bg-card p-2.5">
            <StepEditor
              kinds={kinds}
              step={step}
              onChange={(next) => onChange(replaceStep(steps, next))}
              controls={
                !isSingle && (
                  <span className="ml-auto flex">
                    <IconButton
                      icon={ChevronUp}
                      size="icon-sm"
                      label="Move up"
                      disabled={place === 0}
                      onClick={() => onChange(moveStep(steps, step.id, -1))}
                    />
                    <IconButton
                      icon={ChevronDown}
                      size="icon-sm"
                      label="Move down"
                      disabled={place === steps.length - 1}
                      onClick={() => onChange(moveStep(steps, step.id, 1))}
                    />
                    <IconButton
                      icon={Trash2}
                      size="icon-sm"
                      label="Remove this step"
                      onClick={() => onChange(removeStep(steps, step.id))}
                    />
                  </span>
                )
              }
            />
          </li>
        ))}
      </ol>
      {!isSingle && (
        <div className="flex gap-2">
          {offered.map(({ kind, label, icon: Icon }) => (
            <Button
              key={kind}
              variant="outline"
              size="sm"
              onClick={() => onChange([...steps, newStep(kinds, kind)])}
            >
              <Icon aria-hidden />
              {label}
            </Button>
          ))}
        </div>
      )}
    </div>
  )
}

/**
 * The literal types let `kind` go straight into newStep. StepList stands above this constant but
 * reads it only when it renders, by which time it is set.
 */
const stepKinds = [
  { kind: 'act', label: 'Action', icon: Plus },
  { kind: 'wait', label: 'Wait', icon: Clock },
  { kind: 'ask', label: 'Question', icon: GitBranch },
] as const

/**
 * Turns events or actions into options for a menu, in the order of their keys. A string is taken
 * for an emoji and drawn as text, a component is drawn as an icon, and a choice without either
 * gets the lightning bolt. All are hidden from screen readers, as the label says enough.
 */
export const optionsOf = (choices: Readonly<Record<string, RuleChoice>>) =>
  Object.entries(choices).map(([value, { label, icon: Icon = Zap }]) => ({
    value,
    label,
    icon: typeof Icon === 'string' ? <span aria-hidden>{Icon}</span> : <Icon aria-hidden />,
  }))

interface StepEditorProps {
  kinds: RuleKinds
  step: RuleStep
  onChange: (step: RuleStep) => void
  /**
   * The buttons of the surrounding list, or false where it has none. They are passed in ready-made
   * because each kind of step puts them into its own first row.
   */
  controls: ReactNode
}

function StepEditor({ kinds, step, onChange, controls }: StepEditorProps) {
  if (step.kind === 'wait') {
    // Makes the field for one unit and changes only that unit. Too large a number is cut, not
    // carried over: 30 hours become 23, and the days stay as they were. An emptied field counts as
    // 0.
    const amount = (unit: 'days' | 'hours', most: number) => (
      <NumericInput
        aria-label={unit === 'days' ? 'Days' : 'Hours'}
        className="w-28"
        suffix={unit}
        value={String(step[unit])}
        onChange={(text) => onChange({ ...step, [unit]: Math.min(Number(text), most) })}
      />
    )
    return (
      <div className="flex items-center gap-2">
        <Clock aria-hidden className="size-4 text-muted-foreground" />
        Wait
        {amount('days', 3650)}
        {amount('hours', 23)}
        {controls}
      </div>
    )
  }
  // The conditions and both branches belong to the same step, so each change spreads the old step
  // first; otherwise editing the conditions would lose the steps below. The nesting ends where a
  // branch is empty, which is how both start in a new question.
  if (step.kind === 'ask') {
    const { logic, conditions } = step
    return (
      <div className="flex flex-col gap-2.5">
        <div className="flex items-center gap-2">
          <GitBranch aria-hidden className="size-4 text-muted-foreground" />
          Is this so at that moment?
          {controls}
        </div>
        <ConditionList
          fields={kinds.fields ?? []}
          group={{ logic, conditions }}
          onChange={(group) => onChange({ ...step, ...group })}
        />
        {(['yes', 'no'] as const).map((way) => (
          <fieldset key={way} className="min-w-0 border-l-2 pl-3">
            <legend className="sr-only">{way === 'yes' ? 'If so' : 'If not'}</legend>
            <p aria-hidden className="mb-1.5 font-medium text-muted-foreground text-xs">
              {way === 'yes' ? 'If so' : 'If not'}
            </p>
            <StepList
              kinds={kinds}
              steps={step[way]}
              onChange={(steps) => onChange({ ...step, [way]: steps })}
            />
          </fieldset>
        ))}
      </div>
    )
  }
  // Waits and questions have returned above, so TypeScript knows that this is an action.
  return (
    <ActionFields actions={kinds.actions} step={step} onChange={onChange} controls={controls} />
  )
}

interface ActionFieldsProps {
  actions: RuleKinds['actions']
  step: ActStep
  onChange: (step: ActStep) => void
  /**
   * Optional, so that an action can also be edited outside a list, with nothing to move or remove.
   */
  controls?: ReactNode
}

/** What is done, and what that needs to know. */
export function ActionFields({ actions, step, onChange, controls }: ActionFieldsProps) {
  // An action that the app doesn't describe, or none chosen yet, shows no settings instead of
  // failing, and the menu stays usable to pick another.
  const { settings = [] } = actions[step.action] ?? {}
  return (
    <div className="flex flex-col gap-2.5">
      <div className="flex items-center gap-2">
        <Select
          aria-label="What is done"
          className="w-64"
          value={step.action || null}
          options={optionsOf(actions)}
          onValueChange={(next) => {
            // What was set for another action means nothing to this one.
            const { key, settings: initial } = chosen(actions, next)
            // The step keeps its id, and so its place and its React key, while the settings start
            // afresh from the initial values of the new action. Going from a tag to a notice in
            // the gallery drops `tag` and leaves an empty object, since neither setting of the
            // notice has an initial value.
            onChange({ ...step, action: key, settings: initial })
          }}
        />
        {controls}
      </div>
      {settings.length > 0 && (
        <div className="grid grid-cols-2 items-start gap-3 max-sm:*:col-span-2">
          <SettingFields
            settings={settings}
            values={step.settings}
            onChange={(next) => onChange({ ...step, settings: next })}
          />
        </div>
      )}
    </div>
  )
}
