import { useState } from 'react'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { clampPercent } from '#lib/grants/budget.ts'

interface PercentInputProps {
  value: number
  onChange: (value: number) => void
  className?: string
  'aria-label'?: string
}

/** A percentage from 0 to 100. What is typed stays as it is; the number beside it keeps its limits. */
export function PercentInput({ value, onChange, ...props }: PercentInputProps) {
  const [text, setText] = useState(value ? String(value) : '')
  const [committed, setCommitted] = useState(value)
  // The number was changed from outside.
  if (value !== committed) {
    setCommitted(value)
    const says = clampPercent(text) === value
    if (!says) setText(String(value))
  }
  return (
    <NumericInput
      {...props}
      noFormat
      suffix="%"
      value={text}
      onChange={(typed) => {
        setText(typed)
        const number = clampPercent(typed)
        setCommitted(number)
        onChange(number)
      }}
    />
  )
}
