/*
 * Edits what the booking form of one event type asks. Built-in questions come from a fixed list
 * here and are on when a stored row carries their key, while a host's own questions are simply the
 * rows without such a key. Both kinds live in the same `questions` rows and share one display
 * order. Switches and deletions write at once; the label of a built-in question and a new question
 * are first kept as drafts in local state and written on Save or Add.
 */
import {
  Building2,
  ChevronDown,
  type LucideIcon,
  Mail,
  MessageSquare,
  Phone,
  Plus,
  Trash2,
  User,
} from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Field, OutsideField } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { SortableList } from '#core/ui/SortableList.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { type BookingQuestion, questions, reorderQuestions } from '../records/eventTypes.ts'

/**
 * The values are what is stored in `question_type`. `NewQuestion` takes any value that ends in
 * "select" for one with choices, so a further type has to be named with that in mind.
 */
export const questionTypes = [
  { value: 'text', label: 'Short text' },
  { value: 'textarea', label: 'Long text' },
  { value: 'phone', label: 'Phone number' },
  { value: 'select', label: 'One of several' },
  { value: 'multiselect', label: 'Some of several' },
]

/**
 * A question that exists without a row. The row only records that it is on, and how it was
 * reworded.
 */
interface BuiltInQuestion {
  /**
   * Compared with `built_in` of the stored rows, so changing a key cuts the rows that have it
   * loose from their definition.
   */
  key: string
  icon: LucideIcon
  /**
   * Copied into the row when the question is switched on. From then on the label of the row is
   * shown, and a new default here doesn't reach it.
   */
  defaultLabel: string
  defaultRequired: boolean
  description: string
  questionType: string
  /**
   * Such a question has no switch and counts as on and required even when no row is stored for it.
   */
  alwaysOn?: true
}

/**
 * Shown in this order, whatever display order the rows have. Only the host's own questions can be
 * dragged.
 */
const builtIn: BuiltInQuestion[] = [
  {
    key: 'name',
    icon: User,
    defaultLabel: 'Name',
    defaultRequired: true,
    description: 'Whom you will meet',
    questionType: 'text',
    alwaysOn: true,
  },
  {
    key: 'email',
    icon: Mail,
    defaultLabel: 'Email',
    defaultRequired: true,
    description: 'Where the confirmation goes',
    questionType: 'text',
    alwaysOn: true,
  },
  {
    key: 'phone',
    icon: Phone,
    defaultLabel: 'Phone number',
    defaultRequired: false,
    description: 'To call them, or in case somebody is late',
    questionType: 'phone',
  },
  {
    key: 'company',
    icon: Building2,
    defaultLabel: 'Company',
    defaultRequired: false,
    description: 'Whom they come from',
    questionType: 'text',
  },
  {
    key: 'notes',
    icon: MessageSquare,
    defaultLabel: 'Anything that helps us prepare',
    defaultRequired: false,
    description: 'In their own words',
    questionType: 'textarea',
  },
]

/** What guests are asked before they book. */
export function Questions({ meetingTypeId }: { meetingTypeId: string }) {
  const { rows } = questions.useList(meetingTypeId)
  // Only these go into the sortable list; the built-in rows are put back in front when an order is
  // saved.
  const own = rows.filter(({ built_in }) => !built_in)
  // Switching a built-in question on adds a row with the defaults, and switching it off deletes
  // that row. A reworded label is lost with it: on again means the default label again. Reordering
  // passes the ids of all rows, built-in ones first, so with a built-in N and own questions A and
  // B, dragging B above A gives N, B, A.
  return (
    <div className="flex flex-col gap-4">
      <div className="divide-y rounded-lg border">
        {builtIn.map((definition) => (
          <BuiltInQuestionRow
            key={definition.key}
            definition={definition}
            existing={rows.find(({ built_in }) => built_in === definition.key)}
            onToggle={(isOn, existing) =>
              isOn
                ? questions.add({
                    meeting_type_id: meetingTypeId,
                    built_in: definition.key,
                    label: definition.defaultLabel,
                    question_type: definition.questionType,
                    is_required: definition.defaultRequired,
                    display_order: rows.length,
                  })
                : existing && questions.remove(existing.id)
            }
          />
        ))}
      </div>
      {own.length > 0 && (
        <SortableList
          items={own}
          itemId={({ id }) => id}
          itemName={({ label }) => label}
          onReorder={(items) =>
            void reorderQuestions(
              [...rows.filter(({ built_in }) => built_in), ...items].map(({ id }) => id),
            )
          }
          className="gap-2"
        >
          {(question, handle) => <CustomQuestionRow question={question} handle={handle} />}
        </SortableList>
      )}
      <NewQuestion meetingTypeId={meetingTypeId} place={rows.length} />
    </div>
  )
}

interface BuiltInQuestionRowProps {
  definition: BuiltInQuestion
  /**
   * Undefined while the question is off, or while an `alwaysOn` one has no row of its own.
   */
  existing: BookingQuestion | undefined
  /**
   * Gets the row along with the new state, because switching off needs its id.
   */
  onToggle: (isOn: boolean, existing: BookingQuestion | undefined) => unknown
}

function BuiltInQuestionRow({ definition, existing, onToggle }: BuiltInQuestionRowProps) {
  const { icon: Icon, defaultLabel, defaultRequired, description, alwaysOn } = definition
  // The draft of the open form; undefined means that the form is closed. It is a copy of two
  // fields, so Cancel only has to drop it.
  const [edited, setEdited] = useState<{ label: string; is_required: boolean }>()
  // The presence of a row is the switch; there is no separate flag.
  const isOn = alwaysOn || existing !== undefined
  // `alwaysOn` wins over the stored value. Otherwise `??` lets a stored false stand and turns to
  // the default only when there is no row.
  const isRequired = alwaysOn || (existing?.is_required ?? defaultRequired)
  const save = () => {
    // Trimmed before the check, so a label of nothing but spaces counts as empty.
    const label = edited?.label.trim()
    // Three things must hold: a row to write to, an open draft and a label that isn't blank. If
    // the question was switched off while its form was open, the row is gone and nothing is
    // written.
    if (existing && edited && label)
      void questions.update({ id: existing.id, label, is_required: edited.is_required })
    // Closes the form in every case, without waiting for the update. After a blank label the
    // stored one is shown again.
    setEdited(undefined)
  }
  // The badge reads "Hidden" for a question that is off, whatever its default says about being
  // required. Edit is offered only where a row exists, so an `alwaysOn` question without one shows
  // its defaults and can't be reworded.
  return (
    <div className={cn('flex flex-col gap-2 px-3 py-2', !isOn && 'text-muted-foreground')}>
      <div className="flex items-center gap-3">
        <Icon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
        <div className="min-w-0 flex-1">
          <p className="flex items-center gap-2">
            <span className="truncate">{existing?.label ?? defaultLabel}</span>
            <Badge tone={isOn ? 'outline' : 'neutral'}>
              {isOn ? (isRequired ? 'Required' : 'Optional') : 'Hidden'}
            </Badge>
          </p>
          <p className="text-muted-foreground text-xs">{description}</p>
        </div>
        {isOn && existing && !edited && (
          <Button
            variant="ghost"
            size="sm"
            onClick={() => setEdited({ label: existing.label, is_required: existing.is_required })}
          >
            Edit
          </Button>
        )}
        {!alwaysOn && (
          <span data-saved>
            <OutsideField>
              <Switch
                aria-label={`Toggle ${defaultLabel}`}
                checked={isOn}
                onCheckedChange={(next) => void onToggle(next, existing)}
              />
            </OutsideField>
          </span>
        )}
      </div>
      {edited && (
        <div className="flex flex-wrap items-end gap-3 pl-7">
          <Field label="Label" className="flex-1 basis-40">
            <Input
              autoFocus
              maxLength={500}
              value={edited.label}
              onValueChange={(label) => setEdited({ ...edited, label })}
            />
          </Field>
          <OutsideField>
            <Switch
              label="Required"
              checked={edited.is_required}
              onCheckedChange={(is_required) => setEdited({ ...edited, is_required })}
            />
          </OutsideField>
          <Button variant="ghost" onClick={() => setEdited(undefined)}>
            Cancel
          </Button>
          <Button variant="outline" onClick={save}>
            Save
          </Button>
        </div>
      )}
    </div>
  )
}

/**
 * One of the host's own questions. Here only the required switch can be changed; label, type,
 * options and placeholder are shown as they are stored.
 */
function CustomQuestionRow({
  question,
  handle,
}: {
  question: BookingQuestion
  /**
   * The grip that `SortableList` hands to each row; it has to be rendered for the row to be
   * dragged by it.
   */
  handle: React.ReactNode
}) {
  // Whether the details are unfolded. It belongs to this row alone and isn't stored.
  const [isOpen, setOpen] = useState(false)
  const { id, label, question_type, is_required, options, placeholder } = question
  // A type that `questionTypes` doesn't list is shown by its stored value instead of leaving the
  // badge empty.
  return (
    <div className="rounded-lg border px-2 py-1.5">
      <div className="flex items-center gap-2">
        {handle}
        <span className="min-w-0 flex-1 truncate">{label}</span>
        <Badge tone="outline">
          {questionTypes.find(({ value }) => value === question_type)?.label ?? question_type}
        </Badge>
        {is_required && <Badge>Required</Badge>}
        <IconButton
          icon={ChevronDown}
          label={isOpen ? 'Less' : 'More'}
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
        />
        <IconButton
          icon={Trash2}
          label={`Delete “${label}”`}
          onClick={() => void questions.remove(id)}
        />
      </div>
      {isOpen && (
        <div className="flex flex-col gap-2 p-2 pl-9">
          <span data-saved>
            <OutsideField>
              <Switch
                label="Required"
                checked={is_required}
                onCheckedChange={(isOn) => void questions.update({ id, is_required: isOn })}
              />
            </OutsideField>
          </span>
          {options && options.length > 0 && (
            <p className="flex flex-wrap items-center gap-1.5">
              Options
              {options.map((option) => (
                <Badge key={option}>{option}</Badge>
              ))}
            </p>
          )}
          {placeholder && <p>Placeholder: {placeholder}</p>}
        </div>
      )}
    </div>
  )
}

/**
 * `place` is the number of all rows, built-in ones included, and becomes the display order of the
 * new question: with three rows there already, it gets 3.
 */
function NewQuestion({ meetingTypeId, place }: { meetingTypeId: string; place: number }) {
  // All drafts live here, above the closed and the open view, so they outlast Cancel: opening the
  // form again shows what was typed.
  const [isAdding, setAdding] = useState(false)
  const [label, setLabel] = useState('')
  const [type, setType] = useState('text')
  const [choices, setChoices] = useState('')
  // True for "select" and "multiselect", the two types that end this way.
  const hasChoices = type.endsWith('select')
  // One choice for each line that isn't blank, trimmed. "Red", an empty line and " Blue " become
  // Red and Blue.
  const options = choices
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
  const add = async () => {
    // Repeated choices are dropped here, the first one keeping its place; `CustomQuestionRow` uses
    // each option as a React key, which must be unique. Lines typed before changing to a type
    // without choices are stored as null. A new question starts out required, which its row can
    // change later.
    await questions.add({
      meeting_type_id: meetingTypeId,
      label: label.trim(),
      question_type: type,
      is_required: true,
      options: hasChoices ? [...new Set(options)] : null,
      display_order: place,
    })
    // Reached only once the row has been added. If adding fails, the form stays open with its
    // text. The type isn't reset, so the next question starts with the same one.
    setLabel('')
    setChoices('')
    setAdding(false)
  }
  // Stands below the hooks, which React needs to run in the same order in both views.
  if (!isAdding) {
    return (
      <Button variant="outline" className="self-start" onClick={() => setAdding(true)}>
        <Plus aria-hidden /> Add a question
      </Button>
    )
  }
  // Add stays off until there is a label and, for a type with choices, at least one line that
  // isn't blank.
  return (
    <div className="flex flex-col gap-3 rounded-lg border p-3">
      <Field label="Question">
        <Input
          autoFocus
          dir="auto"
          maxLength={500}
          placeholder="What would you like to talk about?"
          value={label}
          onValueChange={setLabel}
        />
      </Field>
      <Field label="Answer">
        <Select value={type} onValueChange={setType} options={questionTypes} />
      </Field>
      {hasChoices && (
        <Field label="Choices" help="One in each line.">
          <Textarea value={choices} onChange={({ target }) => setChoices(target.value)} />
        </Field>
      )}
      <div className="flex justify-end gap-2">
        <Button variant="ghost" onClick={() => setAdding(false)}>
          Cancel
        </Button>
        <Button
          variant="outline"
          disabled={!label.trim() || (hasChoices && options.length === 0)}
          onClick={add}
        >
          Add
        </Button>
      </div>
    </div>
  )
}
