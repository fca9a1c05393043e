/*
 * Form controls for values that hold more than one answer: a list of texts, the hours of a week,
 * and marks for questions. They share one cycle: parse the JSON text in `value`, draw a control
 * for each part, and on a change hand a complete new text to `onChange`. They keep no state of
 * their own, so what is shown follows from `value` alone. `listInput` and `ratingsInput` are
 * called once with their settings and return the control itself.
 */
import { Plus, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { BareField } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { exactSum, toNumber } from '#lib/number.ts'
import { readList, readObject, readText } from '#lib/read.ts'

/**
 * A field of a record that holds a list or several answers, as JSON text. Each control in it is a field of its own, or it
 * would be called by the name of them all.
 */
interface DataInputProps {
  /**
   * JSON text, or an empty string when nothing has been entered yet.
   */
  value: string
  onChange: (value: string) => void
}

/**
 * Empty text must not reach `JSON.parse`, which throws on it. Text that is not valid JSON throws
 * as well, so `value` should come from `store` or be JSON from elsewhere.
 */
const parseJson = (text: string): unknown => (text ? JSON.parse(text) : undefined)

/**
 * An empty list becomes an empty string, so a list whose last entry was removed counts as blank
 * again. An empty object is still written, as `{}`.
 */
const store = (value: readonly object[] | object) =>
  Array.isArray(value) && value.length === 0 ? '' : JSON.stringify(value)

/** Texts one below the other, each kept under a name of its own; with `hasDone` they can be ticked off. */
export const listInput =
  (key: string, { hasDone = false } = {}) =>
  ({ value, onChange }: DataInputProps): ReactNode => {
    // Parsed afresh at each render. Entries are known by their position, which is what `change`
    // and the remove button go by.
    const items = readList(parseJson(value)).map(readObject)
    // Lays `part` over one entry and keeps its other keys, so editing a text does not lose its
    // tick. With the key `role`, `change(1, { role: 'Host' })` on Cook and Chef gives
    // `[{"role":"Cook"},{"role":"Host"}]`. A text that is cleared stays as an empty entry until it
    // is removed.
    const change = (at: number, part: object) =>
      onChange(store(items.map((item, i) => (i === at ? { ...item, ...part } : item))))
    return (
      <div className="flex flex-col gap-2">
        {items.map((item, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the texts have nothing else to be known by.
          <div key={at} className="flex items-center gap-2">
            {hasDone && (
              <Checkbox
                aria-label={`Done: ${readText(item[key], '')}`}
                checked={item.done === true}
                onCheckedChange={(done) => change(at, { done })}
              />
            )}
            <BareField>
              <Input
                aria-label={`${at + 1}`}
                autoFocus={item[key] === ''}
                value={readText(item[key], '')}
                onValueChange={(text) => change(at, { [key]: text })}
              />
            </BareField>
            <IconButton
              icon={X}
              label="Remove"
              size="icon-sm"
              onClick={() => onChange(store(items.filter((_, i) => i !== at)))}
            />
          </div>
        ))}
        <Button
          variant="outline"
          size="sm"
          className="self-start"
          onClick={() =>
            onChange(store([...items, { [key]: '', ...(hasDone && { done: false }) }]))
          }
        >
          <Plus aria-hidden />
          Add
        </Button>
      </div>
    )
  }

/**
 * The order is part of the stored format: `weekInput` reads hours by position and ignores the
 * stored day name, and `usualWeek` counts the first five as working days. Moving a day would put
 * existing hours under another name.
 */
export const weekDays = [
  'Monday',
  'Tuesday',
  'Wednesday',
  'Thursday',
  'Friday',
  'Saturday',
  'Sunday',
]
/**
 * Five days of 8 hours and two of 0 make 40, exactly the limit above which `weekInput` speaks of
 * overtime.
 */
const usualWeek = weekDays.map((day, i) => ({ day, hours: i < 5 ? 8 : 0 }))

/** What a new timesheet begins with. */
export const usualHours = JSON.stringify(usualWeek)

/** The hours of seven days, with their sum. */
export function weekInput({ value, onChange }: DataInputProps): ReactNode {
  const week = readList(parseJson(value)).map(readObject)
  // Runs over the seven days and not over the stored list, so a short or empty list still gives
  // seven fields, and entries past the seventh are ignored.
  const hours = weekDays.map((_, i) => toNumber(week[i]?.hours))
  // Added with `exactSum`, as plain addition of fractions such as 0.1 and 0.2 leaves a remainder
  // that would show in the text. A total of 45 reads "45 hours, 5 of them overtime", while 40
  // shows no overtime.
  const total = exactSum(hours)
  return (
    <div className="grid grid-cols-7 gap-2">
      {weekDays.map((day, at) => (
        <div key={day} className="flex flex-col gap-1 text-muted-foreground text-xs">
          {day.slice(0, 3)}
          <BareField>
            <NumericInput
              aria-label={day}
              step="any"
              value={String(hours[at])}
              onChange={(typed) =>
                onChange(
                  store(
                    weekDays.map((day, i) => ({ day, hours: i === at ? Number(typed) : hours[i] })),
                  ),
                )
              }
            />
          </BareField>
        </div>
      ))}
      <p className="col-span-7 text-muted-foreground">
        {`${total} hours${total > 40 ? `, ${exactSum([total, -40])} of them overtime` : ''}`}
      </p>
    </div>
  )
}

/**
 * The empty value, shown as a dash, is how a mark is taken back.
 */
const scale = ['', '1', '2', '3', '4', '5'].map((value) => ({ value, label: value || '—' }))

/** A mark from 1 to 5 for each of these questions; any may stay open. */
export const ratingsInput =
  (questions: readonly string[]) =>
  ({ value, onChange }: DataInputProps): ReactNode => {
    // Marks are stored under the full text of their question. Rewording a question therefore
    // leaves its old marks in the record without showing them.
    const answers = readObject(parseJson(value))
    return (
      <div className="grid grid-cols-2 gap-2">
        {questions.map((question) => (
          <div key={question} className="flex items-center justify-between gap-2">
            {question}
            <BareField className="w-20">
              <Select
                aria-label={question}
                options={scale}
                value={String(answers[question] ?? '')}
                onValueChange={(mark) => {
                  // Takes the question out first, so that choosing the dash removes its key
                  // instead of storing 0. From `{"A":3,"B":4}`, a dash for A leaves `{"B":4}`, and
                  // a 5 for A gives `{"B":4,"A":5}`.
                  const { [question]: _, ...others } = answers
                  onChange(store(mark ? { ...others, [question]: Number(mark) } : others))
                }}
              />
            </BareField>
          </div>
        ))}
      </div>
    )
  }
