import { NumericInput } from '#core/ui/NumericInput.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { withoutEmptyDecimals } from '#lib/money.ts'
import { shiftPoint } from '#lib/number.ts'
import { placesInMillions } from './placesInMillions.ts'

/** Writes dollars in millions, as people in funds speak of them: "$2.5M". */
export function useMillions() {
  const { figure, money } = useNotation()
  return {
    /** Halves go up; a valuation takes no decimals. */
    millions: (amount: number, places = 1) => {
      const exact = placesInMillions(amount, places)
      const shown = Math.floor(shiftPoint(amount, exact - 6) + 0.5) / 10 ** exact
      return `$${figure(shown, exact)}M`
    },
    whole: (amount: number) => withoutEmptyDecimals(money(amount, 'USD')),
  }
}

interface MillionsProps {
  amount: number | null | undefined
  places?: number
  className?: string
}

/** An amount in millions; the whole of it is one hover away. */
export function Millions({ amount, places, className }: MillionsProps) {
  const { millions, whole } = useMillions()
  if (!amount && places === 0) return '-'
  return (
    <span title={whole(amount ?? 0)} className={className}>
      {millions(amount ?? 0, places)}
    </span>
  )
}

interface MillionsInputProps {
  /** Dollars as a plain number, or empty. */
  value: string
  onChange: (dollars: string) => void
  placeholder?: string
  'aria-label'?: string
}

/** Takes an amount in millions, as the workspace writes figures, and holds it in dollars. */
export const MillionsInput = ({ value, onChange, ...rest }: MillionsInputProps) => (
  <NumericInput
    {...rest}
    step="any"
    prefix="$"
    suffix="M"
    value={value && String(shiftPoint(Number(value), -6))}
    onChange={(typed) => onChange(typed && String(shiftPoint(Number(typed), 6)))}
  />
)
