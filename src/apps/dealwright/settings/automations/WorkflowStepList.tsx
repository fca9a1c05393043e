/*
 * Draws the steps of a workflow and the fields to edit them. A condition holds two lists of
 * further steps, so the list renders itself again inside each branch. Nothing is kept in state
 * here: an edit travels up as a step id and a partial change, and the new steps come back down as
 * props. The same callbacks serve every depth, so whoever passes them has to find a step by its id
 * wherever it is nested.
 */
import { ArrowDown, ChevronDown, ChevronUp, Trash2 } from 'lucide-react'
import { Fragment } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { dealLabels } from '#lib/deals/board.ts'
import { priorities } from '#lib/deals/deal.ts'
import { ruleActions, type WorkflowStep } from '#lib/deals/rules.ts'
import { capitalize } from '#lib/text.ts'
import { InsertVariableMenu } from '../InsertVariableMenu.tsx'
import { ConditionFields } from './ConditionFields.tsx'
import { actionLook, type StepKind, stepKinds } from './looks.ts'
import { newStep } from './stepChanges.ts'

interface Named {
  id: string
  name: string
}

/**
 * The ids have to be unique over the whole tree, not just within one list, since the callbacks get
 * no path to the branch.
 */
interface WorkflowStepListProps {
  steps: readonly WorkflowStep[]
  stages: readonly Named[]
  depth?: number
  /**
   * Gets only the changed fields. `config` and the branches are replaced as a whole, so the
   * editors send them complete.
   */
  onUpdateStep: (id: string, change: Partial<WorkflowStep>) => void
  onDeleteStep: (id: string) => void
  onMoveStep: (id: string, direction: 'up' | 'down') => void
}

/** The steps of a rule, one below the other, each with its settings. */
export function WorkflowStepList({ steps, depth = 0, ...shared }: WorkflowStepListProps) {
  // `shared` is all that a nested list needs unchanged. Only `steps` differs from branch to
  // branch.
  const { onUpdateStep, onDeleteStep, onMoveStep, stages } = shared
  return steps.map((step, index) => (
    <Fragment key={step.id}>
      <ArrowDown aria-hidden className="size-3.5 self-center text-muted-foreground" />
      <div className="group flex flex-col gap-2 rounded-md border bg-card p-2.5">
        <WorkflowStepEditor
          step={step}
          stages={stages}
          onUpdate={(change) => onUpdateStep(step.id, change)}
          controls={
            <StepControls
              index={index}
              total={steps.length}
              onDelete={() => onDeleteStep(step.id)}
              onMove={(direction) => onMoveStep(step.id, direction)}
            />
          }
        />
        {step.type === 'condition' &&
          (
            [
              ['✓ Yes', 'trueBranch'],
              ['✗ No', 'falseBranch'],
            ] as const
          ).map(([label, branch]) => {
            // A stored condition may lack a branch, which then counts as empty. Adding to it
            // writes the whole branch back: with steps a and b held, the change is `{ trueBranch:
            // [a, b, new] }`, sent under the id of the condition, not of the new step.
            const held = step[branch] ?? []
            return (
              <div key={branch} className="flex flex-col gap-1.5 rounded-md bg-accent/40 p-2">
                <p className="text-muted-foreground text-xs">{label}</p>
                <WorkflowStepList {...shared} steps={held} depth={depth + 1} />
                <AddStepButtons
                  compact
                  onAdd={(kind) => onUpdateStep(step.id, { [branch]: [...held, newStep(kind)] })}
                />
              </div>
            )
          })}
      </div>
    </Fragment>
  ))
}

/**
 * `controls` comes in ready-made, so that each editor can place the buttons at the end of its own
 * first row.
 */
interface StepEditorProps {
  step: WorkflowStep
  stages: readonly Named[]
  onUpdate: (change: Partial<WorkflowStep>) => void
  controls: React.ReactNode
}

/**
 * Chooses the editor by the type of the step. A condition is edited right here, as a single
 * `condition`; its branches are drawn by the list around it.
 */
function WorkflowStepEditor(props: StepEditorProps) {
  const { step, onUpdate, controls } = props
  if (step.type === 'action') return <ActionStepEditor {...props} />
  if (step.type === 'wait') return <WaitStepEditor {...props} />
  if (step.type !== 'condition') return null
  return (
    <div className="flex items-center gap-2">
      <span>If</span>
      <ConditionFields
        condition={step.condition ?? { field: 'value', operator: 'greater_than', value: '' }}
        onChange={(condition) => onUpdate({ condition })}
      />
      {controls}
    </div>
  )
}

/**
 * The settings of an action are of unknown type. Anything but text reads as empty, so an input
 * doesn't get a number or an object as its value. The selects turn the empty text into null, which
 * stands for nothing chosen.
 */
const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

/** What a step does. Another kind of action drops the settings of the former one. */
export function ActionStepEditor({ step, stages, onUpdate, controls }: StepEditorProps) {
  const { actionType = '', config = {} } = step
  // Merges into the present settings, because an e-mail keeps its subject and its text side by
  // side: changing the subject must not lose the body. The actions with a single choice write a
  // fresh `config` instead.
  const set = (change: Record<string, unknown>) => onUpdate({ config: { ...config, ...change } })
  // Read once, since two controls need it: the text field shows it, and the variable menu appends
  // to it. A variable therefore lands at the end of the text, not at the cursor.
  const body = textOf(config.body)
  return (
    <>
      <div className="flex items-center gap-2">
        <Select
          aria-label="Action"
          className="flex-1"
          value={actionType}
          onValueChange={(next) => onUpdate({ actionType: next, config: {} })}
          options={ruleActions.map(({ value, label }) => {
            // `actionLook` has an icon for unknown actions as well, so an action that was added to
            // `ruleActions` alone can still be drawn.
            const { icon: Icon, color } = actionLook(value)
            return {
              value: value as string,
              label,
              icon: <Icon aria-hidden className="size-4" style={{ color }} />,
            }
          })}
        />
        {controls}
      </div>
      {actionType === 'send_notification' && (
        <Input
          aria-label="Message"
          placeholder="Notification message..."
          value={textOf(config.message)}
          onValueChange={(message) => set({ message })}
        />
      )}
      {actionType === 'change_label' && (
        <Select
          aria-label="Label"
          placeholder="Select label..."
          value={textOf(config.label) || null}
          onValueChange={(label) => onUpdate({ config: { label } })}
          options={dealLabels.map(({ key, label }) => ({ value: key as string, label }))}
        />
      )}
      {actionType === 'change_priority' && (
        <Select
          aria-label="Priority"
          placeholder="Select priority..."
          value={textOf(config.priority) || null}
          onValueChange={(priority) => onUpdate({ config: { priority } })}
          options={priorities.map((each) => ({ value: each as string, label: capitalize(each) }))}
        />
      )}
      {actionType === 'move_to_stage' && (
        <Select
          aria-label="Stage"
          placeholder="Select stage..."
          value={textOf(config.stageId) || null}
          onValueChange={(stageId) => onUpdate({ config: { stageId } })}
          options={stages.map(({ id, name }) => ({ value: id, label: name }))}
        />
      )}
      {actionType === 'log_activity' && (
        <Input
          aria-label="Title of the activity"
          placeholder="Activity title..."
          value={textOf(config.title)}
          onValueChange={(title) => set({ title, type: 'note' })}
        />
      )}
      {actionType === 'send_email' && (
        <>
          <div className="flex gap-2">
            <Input
              aria-label="Subject"
              placeholder="Subject..."
              value={textOf(config.subject)}
              onValueChange={(subject) => set({ subject })}
            />
            <InsertVariableMenu onInsert={(key) => set({ body: body + key })} />
          </div>
          <Textarea
            aria-label="Text of the e-mail"
            placeholder="To the deal’s contact, in your name..."
            value={body}
            onChange={({ target }) => set({ body: target.value })}
          />
        </>
      )}
    </>
  )
}

/** Whole numbers; what doesn't begin with one counts as nothing. */
const wholeOf = (text: string, most = 3650) =>
  Math.min(most, Math.max(0, Number.parseInt(text, 10) || 0))

/**
 * Both inputs pass through `wholeOf`, since `min` and `max` on a number field don't stop anybody
 * from typing other values. Days end at 3650 and hours at 23: typing 30 hours stores 23, -5 stores
 * 0, 2.7 stores 2, and an emptied field stores 0. Too many hours are cut, not carried over into
 * days.
 */
function WaitStepEditor({ step, onUpdate, controls }: StepEditorProps) {
  const { delayDays = 0, delayHours = 0 } = step
  return (
    <div className="flex items-center gap-2">
      <span>Wait</span>
      <Input
        type="number"
        min={0}
        aria-label="Days"
        className="w-18"
        value={delayDays}
        onValueChange={(text) => onUpdate({ delayDays: wholeOf(text) })}
      />
      <span>days</span>
      <Input
        type="number"
        min={0}
        max={23}
        aria-label="Hours"
        className="w-18"
        value={delayHours}
        onValueChange={(text) => onUpdate({ delayHours: wholeOf(text, 23) })}
      />
      <span className="flex-1">hours</span>
      {controls}
    </div>
  )
}

/**
 * `index` and `total` count within the list that holds the step, be it the outermost one or a
 * branch.
 */
interface StepControlsProps {
  index: number
  total: number
  onDelete: () => void
  onMove: (direction: 'up' | 'down') => void
}

/**
 * A step moves among its siblings only, so the first can't go up and the last can't go down, even
 * within a branch. In a list of one, both arrows are off. The buttons are pale until the pointer
 * is over the step or the keyboard focus is among them.
 */
const StepControls = ({ index, total, onDelete, onMove }: StepControlsProps) => (
  <span className="flex opacity-60 focus-within:opacity-100 group-hover:opacity-100">
    <IconButton
      icon={ChevronUp}
      size="icon-sm"
      label="Move up"
      disabled={index === 0}
      onClick={() => onMove('up')}
    />
    <IconButton
      icon={ChevronDown}
      size="icon-sm"
      label="Move down"
      disabled={index === total - 1}
      onClick={() => onMove('down')}
    />
    <IconButton icon={Trash2} size="icon-sm" label="Delete step" onClick={onDelete} />
  </span>
)

/**
 * `onAdd` gets just the kind. Making the step and choosing the list it joins is left to the
 * caller, so the same buttons serve a branch and any other list.
 */
interface AddStepButtonsProps {
  onAdd: (kind: StepKind) => void
  compact?: boolean
}

/**
 * Drawn from `stepKinds`, so a kind added there gets its button here. It also needs a case in
 * `newStep` and an editor.
 */
export const AddStepButtons = ({ onAdd, compact }: AddStepButtonsProps) => (
  <div className={compact ? 'flex gap-1' : 'flex justify-center gap-2 pt-1'}>
    {stepKinds.map(({ value, label, color }) => (
      <Button
        key={value}
        variant={compact ? 'ghost' : 'outline'}
        size="sm"
        onClick={() => onAdd(value)}
      >
        <span aria-hidden className="size-2 rounded-full" style={{ background: color }} />+ {label}
      </Button>
    ))}
  </div>
)
