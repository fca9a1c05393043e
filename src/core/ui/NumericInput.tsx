import { Field } from '@base-ui/react/field'
import {
  type KeyboardEventHandler,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { bookedDigits } from '#lib/currency.ts'
import { readTypedNumber, writeNumber } from '#lib/numericText.ts'
import { cn } from './cn.ts'
import { controlBoxClass, controlClass } from './controlClass.ts'
import { BareField } from './Field.tsx'
import { FieldCheckContext } from './fieldCheck.ts'
import { useNotation } from './notation.ts'

interface NumericInputProps {
  /** The plain number as text, "1234.5", whatever the locale; empty where there is none. */
  value: string
  /** Given the plain number; nothing while the text can't be read, which the form then refuses. */
  onChange: (text: string) => void
  /** After leaving a field whose text could be read. */
  onLeave?: () => void
  onKeyDown?: KeyboardEventHandler<HTMLInputElement>
  /** For an amount: it has the decimals of its currency, and no more. */
  currency?: string
  /** Anything but "1" expects decimals. */
  step?: string
  /** Decimals, and no grouping of thousands. */
  noFormat?: boolean
  allowNegative?: boolean
  /** A currency sign, say, inside the field before the text. */
  prefix?: ReactNode
  /** A unit after the text. */
  suffix?: ReactNode
  /** The plain number that counts while the field is empty. */
  placeholder?: string
  id?: string
  name?: string
  autoFocus?: boolean
  required?: boolean
  disabled?: boolean
  className?: string
  'aria-label'?: string
}

interface Draft {
  text: string
  number: string
  problem?: string
  /** What became of it: an owner may hold on to the last number, or to the next one allowed. */
  answer?: string
}

/** Whether the value is still the one that was typed, and not one that came from elsewhere. */
const isOf = (value: string, { number }: Draft) =>
  value === number || (value !== '' && Number(value) === Number(number))

/** A field for share counts, prices and amounts, typed and shown as the locale writes them. */
export function NumericInput(props: NumericInputProps) {
  const { className, ...rest } = props
  if (useContext(FieldCheckContext)) return <NumberControl {...props} />
  return (
    <BareField className={className}>
      <NumberControl {...rest} />
    </BareField>
  )
}

function NumberControl({
  value,
  onChange,
  onLeave,
  currency,
  step,
  noFormat = false,
  allowNegative = false,
  prefix,
  suffix,
  placeholder,
  className,
  ...props
}: NumericInputProps) {
  const { locale } = useNotation()
  const check = useContext(FieldCheckContext)
  const [focused, setFocused] = useState(false)
  const [draft, setDraft] = useState<Draft>()
  const field = useRef<HTMLInputElement>(null)
  // The plain number replaces the grouped one, which ends the selection that Tab made. Without it,
  // a new figure would be typed behind the old one. A click still sets its own caret afterwards.
  useLayoutEffect(() => {
    if (focused) field.current?.select()
  }, [focused])
  if (draft && value !== draft.answer) {
    const isAnswer = draft.answer === undefined || isOf(value, draft)
    setDraft(isAnswer ? { ...draft, answer: value } : undefined)
  }
  const problem = draft?.problem ?? ''
  useEffect(() => field.current?.setCustomValidity(problem), [problem])
  const places = currency === undefined ? undefined : bookedDigits(currency)
  const decimals =
    places === undefined ? noFormat || (step !== undefined && step !== '1') : places > 0
  const boxed = prefix !== undefined || suffix !== undefined

  const change = (typed: string) => {
    const kind = { decimals, places, negative: allowNegative }
    const next = { text: typed, ...readTypedNumber(typed, locale, kind) }
    // Before the field looks again, or it would still find the old mistake.
    field.current?.setCustomValidity(next.problem ?? '')
    setDraft(next)
    onChange(next.number)
  }
  const leave = () => {
    setFocused(false)
    // What can't be read stays to be corrected.
    if (problem) return check?.current?.validate()
    setDraft(undefined)
    onLeave?.()
  }

  const input = (
    <Field.Control
      {...props}
      ref={field}
      value={value}
      onValueChange={change}
      onFocus={() => setFocused(true)}
      onBlur={leave}
      placeholder={placeholder && writeNumber(placeholder, locale)}
      inputMode={decimals ? 'decimal' : 'numeric'}
      autoComplete="off"
      // The form knows the plain value; only the eye sees the locale's.
      render={(own) => (
        <input
          {...own}
          value={draft?.text ?? writeNumber(value, locale, { grouped: !focused && !noFormat })}
        />
      )}
      className={
        boxed
          ? 'h-full min-w-0 flex-1 bg-transparent tabular-nums outline-none'
          : cn(controlClass, 'h-8 px-2.5 tabular-nums', className)
      }
    />
  )
  if (!boxed) return input
  return (
    <div className={cn(controlBoxClass, 'flex h-8 items-center gap-1.5 px-2.5', className)}>
      {prefix && <span className="shrink-0 text-muted-foreground">{prefix}</span>}
      {input}
      {suffix && <Unit>{suffix}</Unit>}
    </div>
  )
}

/** A choice of the unit is no second control of the field: its name, mistakes and their focus are the number's. */
function Unit({ children }: { children: ReactNode }) {
  const look = 'shrink-0 text-muted-foreground'
  if (typeof children === 'string') return <span className={look}>{children}</span>
  return (
    <Field.Root render={<span />} className={look}>
      {children}
    </Field.Root>
  )
}
