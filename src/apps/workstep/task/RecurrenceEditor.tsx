/*
 * Edits how a task repeats, in a popover whose button sums up the current rule. The rule belongs
 * to the caller: it is read from the props, and each change is sent back whole through onUpdate,
 * together with the flag that says whether the task repeats. Presets, custom interval, weekdays
 * and end date all work on that one rule, so a custom setting that equals a preset marks the
 * preset too. Only the interval field keeps text of its own while it is typed in.
 */
import { Repeat } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { type RecurrenceRule, weekdayNames } from '#lib/tasks/recurrence.ts'

/**
 * A rule is matched by frequency and interval, so no two presets may share that pair. The labels
 * must differ as well, since they serve as keys and tell which button is pressed.
 */
const presets = [
  { label: 'Every day', value: { frequency: 'daily', interval: 1 } },
  { label: 'Every week', value: { frequency: 'weekly', interval: 1 } },
  { label: 'Every 2 weeks', value: { frequency: 'weekly', interval: 2 } },
  { label: 'Every month', value: { frequency: 'monthly', interval: 1 } },
  { label: 'Every year', value: { frequency: 'yearly', interval: 1 } },
]

/**
 * The values are the rule's frequencies as they are stored; only the labels are for reading.
 */
const units = [
  { value: 'daily', label: 'day(s)' },
  { value: 'weekly', label: 'week(s)' },
  { value: 'monthly', label: 'month(s)' },
  { value: 'yearly', label: 'year(s)' },
]

interface RecurrenceEditorProps {
  isRecurring: boolean
  recurrenceRule: RecurrenceRule | null
  disabled?: boolean
  /**
   * The two fields travel together: switching off sends null for the rule, so its settings are
   * gone, and switching on again starts from every week.
   */
  onUpdate: (fields: { is_recurring: boolean; recurrence_rule: RecurrenceRule | null }) => void
}

/** Switches a task's repetition on and off, and says how often. */
export function RecurrenceEditor({
  isRecurring,
  recurrenceRule,
  disabled,
  onUpdate,
}: RecurrenceEditorProps) {
  // A recurring task without a rule is shown, and changed, as if it repeated every week.
  const rule = recurrenceRule ?? { frequency: 'weekly', interval: 1 }
  // A rule may leave its interval out, which counts as 1, so a bare daily rule still matches
  // "Every day".
  const interval = rule.interval ?? 1
  // Weekly with 2 finds "Every 2 weeks", while daily with 3 finds nothing and the button falls
  // back to the interval and frequency. Weekdays and the end date play no part in the match.
  const preset = presets.find(
    ({ value }) => value.frequency === rule.frequency && value.interval === interval,
  )
  // Lays the given fields over the current rule and sends the result, so what they don't name is
  // kept: a preset leaves the end date and the weekdays as they were. Clearing the end date passes
  // undefined, which overrides the old one. Any change also marks the task as recurring.
  const change = (fields: Partial<RecurrenceRule>) =>
    onUpdate({ is_recurring: true, recurrence_rule: { ...rule, ...fields } })
  // Days are numbers that index weekdayNames, with 0 shown last. Adding one sorts the list with 0
  // counting as 7: 3 added to [1, 0] gives [1, 3, 0]. Taking the last one away leaves an empty
  // list.
  const days = rule.days_of_week ?? []
  return (
    <Popover
      title="Recurring Task"
      align="start"
      className="w-80"
      trigger={
        <Button
          size="sm"
          variant="outline"
          disabled={disabled}
          className={cn(isRecurring && 'text-primary')}
        >
          <Repeat aria-hidden />
          {isRecurring ? (
            <Badge tone="primary">{preset?.label ?? `Every ${interval} ${rule.frequency}`}</Badge>
          ) : (
            'Repeat'
          )}
        </Button>
      }
    >
      <div className="flex flex-col gap-4">
        <Switch
          label="Repeat this task"
          checked={isRecurring}
          onCheckedChange={(isOn) =>
            onUpdate(
              isOn
                ? { is_recurring: true, recurrence_rule: { frequency: 'weekly', interval: 1 } }
                : { is_recurring: false, recurrence_rule: null },
            )
          }
        />
        {isRecurring && (
          <>
            <fieldset className="flex flex-col gap-1.5">
              <legend className="mb-1.5 font-medium text-xs">Presets</legend>
              <div className="flex flex-wrap gap-1">
                {presets.map(({ label, value }) => (
                  <Button
                    key={label}
                    size="sm"
                    variant={preset?.label === label ? 'secondary' : 'outline'}
                    aria-pressed={preset?.label === label}
                    onClick={() => change(value)}
                  >
                    {label}
                  </Button>
                ))}
              </div>
            </fieldset>
            <fieldset>
              <legend className="mb-1.5 font-medium text-xs">Custom</legend>
              <div className="flex items-center gap-2">
                Every
                <Interval value={interval} onChange={(next) => change({ interval: next })} />
                <Select
                  aria-label="Unit"
                  value={rule.frequency}
                  onValueChange={(frequency) => change({ frequency, interval })}
                  options={units}
                />
              </div>
            </fieldset>
            {rule.frequency === 'weekly' && (
              <fieldset>
                <legend className="mb-1.5 font-medium text-xs">On</legend>
                <div className="flex gap-1">
                  {[1, 2, 3, 4, 5, 6, 0].map((day) => (
                    <Button
                      key={day}
                      size="sm"
                      variant={days.includes(day) ? 'default' : 'outline'}
                      aria-pressed={days.includes(day)}
                      className="px-1.5"
                      onClick={() =>
                        change({
                          days_of_week: days.includes(day)
                            ? days.filter((each) => each !== day)
                            : [...days, day].sort((a, b) => (a || 7) - (b || 7)),
                        })
                      }
                    >
                      {weekdayNames[day]}
                    </Button>
                  ))}
                </div>
              </fieldset>
            )}
            <fieldset>
              <legend className="mb-1.5 font-medium text-xs">Until</legend>
              <DatePicker
                aria-label="Until"
                placeholder="For ever"
                value={rule.end_date ?? null}
                onDone={(day) => change({ end_date: day ?? undefined })}
              />
            </fieldset>
          </>
        )}
      </div>
    </Popover>
  )
}

interface IntervalProps {
  value: number
  /**
   * Called on each keystroke, not only on leaving the field, with a whole number from 1 to 999.
   */
  onChange: (interval: number) => void
}

/** While it is typed, the text stays as it is; what can't be read counts as one. */
function Interval({ value, onChange }: IntervalProps) {
  // Undefined means that nobody is typing, and the field then shows the value from outside.
  const [text, setText] = useState<string>()
  return (
    <Input
      type="number"
      min={1}
      max={999}
      aria-label="Interval"
      value={text ?? value}
      className="w-16"
      onChange={({ target }) => {
        // Keeping the raw text lets the field be emptied before a new number is typed; showing the
        // corrected value at once would put a 1 back. On blur the text is dropped and the
        // corrected number appears.
        setText(target.value)
        // An empty field gives NaN and '0' gives 0, and both become 1. '-5' is raised to 1, '2.7'
        // is cut to 2 and '1500' is lowered to 999.
        onChange(Math.min(999, Math.max(1, Number.parseInt(target.value, 10) || 1)))
      }}
      onBlur={() => setText(undefined)}
    />
  )
}
