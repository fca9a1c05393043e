import { Field } from '@base-ui/react/field'
import { createContext, type ReactNode, useContext, useLayoutEffect, useRef, useState } from 'react'
import type { NumberSystem } from '#lib/money.ts'
import { cn } from './cn.ts'
import { controlBoxClass, controlClass } from './controlClass.ts'
import { cleanNumber, groupThousands } from './numericText.ts'

/** How the fields below it group their figures, so that they read like those around them. */
export const NumberSystemContext = createContext<NumberSystem>('western')

interface NumericInputProps {
  /** The number as text, so that "12." can be typed on. */
  value: string
  onChange: (text: string) => void
  /** Anything but "1" expects decimals. */
  step?: string
  /** Decimals, and no grouping of thousands. */
  noFormat?: boolean
  allowNegative?: boolean
  /** A currency sign, say, inside the field before the text. */
  prefix?: ReactNode
  /** A unit after the text. */
  suffix?: ReactNode
  placeholder?: string
  id?: string
  name?: string
  autoFocus?: boolean
  required?: boolean
  disabled?: boolean
  className?: string
  'aria-label'?: string
}

/** A field for share counts, prices and amounts. It groups thousands while nobody types in it. */
export function NumericInput({
  value,
  onChange,
  step,
  noFormat = false,
  allowNegative = false,
  prefix,
  suffix,
  className,
  ...props
}: NumericInputProps) {
  const system = useContext(NumberSystemContext)
  const [focused, setFocused] = useState(false)
  const field = useRef<HTMLInputElement>(null)
  // The plain number replaces the grouped one, which ends the selection that Tab made. Without it,
  // a new figure would be typed behind the old one. A click still sets its own caret afterwards.
  useLayoutEffect(() => {
    if (focused) field.current?.select()
  }, [focused])
  const decimals = noFormat || (step !== undefined && step !== '1')
  const boxed = prefix !== undefined || suffix !== undefined

  const input = (
    <Field.Control
      {...props}
      ref={field}
      value={value}
      onValueChange={(text) => onChange(cleanNumber(text, { decimals, negative: allowNegative }))}
      onFocus={() => setFocused(true)}
      onBlur={() => setFocused(false)}
      inputMode={decimals ? 'decimal' : 'numeric'}
      autoComplete="off"
      // The form knows the plain value; only the eye sees the grouped one.
      render={(own) => (
        <input {...own} value={focused || noFormat ? value : groupThousands(value, system)} />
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
      {suffix && <span className="shrink-0 text-muted-foreground">{suffix}</span>}
    </div>
  )
}
