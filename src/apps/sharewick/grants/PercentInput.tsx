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
  return (
    <NumericInput
      {...props}
      noFormat
      suffix="%"
      // A number that was changed from outside replaces a text that doesn't say it.
      value={clampPercent(text) === value ? text : String(value)}
      onChange={(typed) => {
        setText(typed)
        onChange(clampPercent(typed))
      }}
    />
  )
}
