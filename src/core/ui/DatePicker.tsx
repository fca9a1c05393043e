/*
 * Lets a day be typed or picked, and keeps unfinished text apart from the day that the parent
 * holds. Each edit goes through `change`, which sets the input's validity, stores the text and
 * reports the parsed day. Leaving the input, or Enter where `onDone` is given, goes through
 * `leave`, which hands over a changed day and drops the text. The input shows `typed` while there
 * is one, else `value`, so the parent has to feed an accepted day back through `value`.
 */
import { Input as BaseInput } from '@base-ui/react/input'
import { Popover } from '@base-ui/react/popover'
import { CalendarDays } from 'lucide-react'
import { useContext, useEffect, useRef, useState } from 'react'
import type { Day } from '#lib/day.ts'
import { Calendar } from './Calendar.tsx'
import { cn } from './cn.ts'
import { controlBoxClass } from './controlClass.ts'
import { parseDay } from './dayText.ts'
import { BareField } from './Field.tsx'
import { FieldCheckContext } from './fieldCheck.ts'
import { useNotation } from './notation.ts'
import { popupClass } from './popupClass.ts'

interface DatePickerProps {
  value: Day | null
  /** Given each day that the text says while it is typed. */
  onValueChange?: (day: Day | null) => void
  /**
   * Given the day once it is picked, or typed and left: for one that is saved by itself. On its way to "5.1.2027",
   * a text says "5.1.20" too.
   */
  onDone?: (day: Day | null) => void
  min?: Day
  max?: Day
  placeholder?: string
  id?: string
  name?: string
  required?: boolean
  disabled?: boolean
  className?: string
  'aria-label'?: string
}

/** A calendar day, typed in any common way or picked. */
export function DatePicker(props: DatePickerProps) {
  const { className, ...rest } = props
  const isInField = useContext(FieldCheckContext) !== undefined
  // With `onDone` but no field around it, the control gets a `BareField`, so that `leave` has a
  // check to run and the mistake a place to appear. `className` then goes to that wrapper alone.
  if (isInField || !props.onDone) return <DateControl {...props} />
  return (
    <BareField className={className}>
      <DateControl {...rest} />
    </BareField>
  )
}

function DateControl({
  value,
  onValueChange,
  onDone,
  min,
  max,
  placeholder = 'Day, month, year',
  className,
  disabled,
  ...props
}: DatePickerProps) {
  const { day: writeDay, isMonthFirst } = useNotation()
  // Undefined means that nothing is being typed. An empty string means that the user cleared the
  // input, so `text` stays empty instead of falling back to `value`.
  const [typed, setTyped] = useState<string>()
  const [open, setOpen] = useState(false)
  const box = useRef<HTMLDivElement>(null)
  const input = useRef<HTMLInputElement>(null)
  const text = typed ?? (value ? writeDay(value) : '')
  const check = useContext(FieldCheckContext)

  // Returns an empty string for no mistake, which `setCustomValidity` takes as valid. The limits
  // themselves are allowed: with `min` at 2027-01-04 that day passes, and 2027-01-03 does not.
  const mistakeIn = (written: string) => {
    const day = parseDay(written, isMonthFirst)
    if (!written) return ''
    if (!day) return `That is no date. Write it like ${writeDay('2027-05-04')}.`
    if (min && day < min) return `The earliest day is ${writeDay(min)}.`
    if (max && day > max) return `The latest day is ${writeDay(max)}.`
    return ''
  }
  const mistake = mistakeIn(text)
  // The field around it shows the mistake when the form is sent, as it does for its own rules.
  useEffect(() => input.current?.setCustomValidity(mistake), [mistake])

  const change = (written: string | undefined, day: Day | null) => {
    // Before the field looks again, or it would still find the old mistake.
    input.current?.setCustomValidity(written === undefined ? '' : mistakeIn(written))
    setTyped(written)
    // Unreadable text is reported as null, just like an empty input; a day outside the limits is
    // passed on as it is.
    onValueChange?.(day)
  }
  const leave = () => {
    // What can't be read stays to be corrected.
    if (mistake) return void (onDone && check?.current?.validate())
    const day = parseDay(text, isMonthFirst) ?? null
    // Passing through without typing saves nothing, nor does retyping the same day. Enter has
    // already reset `typed`, so the blur after it doesn't save again.
    if (typed !== undefined && day !== value) onDone?.(day)
    setTyped(undefined)
  }

  return (
    <Popover.Root open={open} onOpenChange={setOpen}>
      <div
        ref={box}
        className={cn(controlBoxClass, 'flex h-8 items-center pr-1 pl-2.5', className)}
      >
        <BaseInput
          {...props}
          ref={input}
          disabled={disabled}
          value={text}
          placeholder={placeholder}
          autoComplete="off"
          className="h-full min-w-0 flex-1 bg-transparent tabular-nums outline-none"
          onValueChange={(next) => change(next, parseDay(next, isMonthFirst) ?? null)}
          onBlur={leave}
          onKeyDown={(event) => {
            if (event.key === 'Enter' && onDone) leave()
            if (event.key !== 'ArrowDown') return
            event.preventDefault()
            setOpen(true)
          }}
        />
        <Popover.Trigger
          disabled={disabled}
          aria-label="Open calendar"
          className="flex size-6 items-center justify-center rounded-sm text-muted-foreground hover:bg-accent hover:text-foreground"
        >
          <CalendarDays aria-hidden className="size-4" />
        </Popover.Trigger>
      </div>
      <Popover.Portal>
        <Popover.Positioner anchor={box} align="start" sideOffset={4} className="z-50">
          <Popover.Popup
            data-overlay
            aria-label="Calendar"
            finalFocus={input}
            className={cn(popupClass, 'p-3')}
          >
            <Calendar
              value={value}
              min={min}
              max={max}
              onSelect={(day) => {
                // Drops half-typed text and its mistake, so that a later blur finds nothing typed
                // to save.
                change(undefined, day)
                onDone?.(day)
                setOpen(false)
              }}
            />
          </Popover.Popup>
        </Popover.Positioner>
      </Popover.Portal>
    </Popover.Root>
  )
}
