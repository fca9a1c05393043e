import { OutsideField } from '#core/ui/Field.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { tidy, toNumber } from '#lib/number.ts'
import { MillionsInput } from '../parts/money.tsx'

interface MultipleInputProps {
  value: string
  onChange: (multiple: string) => void
  /** The rest of the form. */
  values: Record<string, unknown>
}

/** Takes what a holding is worth as a multiple, or as the amount itself: nobody is wired "1.6x". */
export function MultipleInput({ value, onChange, values }: MultipleInputProps) {
  const paid = toNumber(values.invested_amount as string)
  return (
    <div className="flex flex-col gap-1.5">
      <NumericInput step="any" suffix="x" value={value} onChange={onChange} />
      {paid > 0 && (
        <OutsideField>
          <MillionsInput
            aria-label="As an amount ($M)"
            value={value && String(tidy(paid * Number(value)))}
            onChange={(dollars) => onChange(dollars && String(Number(dollars) / paid))}
          />
        </OutsideField>
      )}
    </div>
  )
}
