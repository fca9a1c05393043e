import { SlidersHorizontal } from 'lucide-react'
import { useId, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { toNumber } from '#lib/number.ts'
import { defaultThresholds, normalizeThresholds, type PoolThresholds } from './poolThresholds.ts'

interface ThresholdsPopoverProps {
  value: PoolThresholds
  onChange: (value: PoolThresholds) => void
}

const textsOf = ({ warningPct, criticalPct }: PoolThresholds) => ({
  warningPct: String(warningPct),
  criticalPct: String(criticalPct),
})

const fields = [
  { key: 'warningPct', label: 'Warning %' },
  { key: 'criticalPct', label: 'Critical %' },
] as const

export function ThresholdsPopover({ value, onChange }: ThresholdsPopoverProps) {
  const [texts, setTexts] = useState(() => textsOf(value))
  const id = useId()
  const take = (thresholds: PoolThresholds) => {
    setTexts(textsOf(thresholds))
    onChange(thresholds)
  }
  const apply = () =>
    take(
      normalizeThresholds({
        warningPct: toNumber(texts.warningPct),
        criticalPct: toNumber(texts.criticalPct),
      }),
    )
  return (
    <Popover
      align="end"
      className="w-72"
      title="Utilization Thresholds"
      onOpenChange={(open) => open && setTexts(textsOf(value))}
      trigger={
        <Button variant="outline" size="sm" title="Configure utilization thresholds">
          <SlidersHorizontal aria-hidden />
          Thresholds
        </Button>
      }
    >
      <p className="text-muted-foreground text-xs">
        Pools above these percents trigger warning / critical alerts.
      </p>
      <div className="mt-3 grid grid-cols-2 gap-3">
        {fields.map(({ key, label }) => (
          <div key={key} className="flex flex-col gap-1.5">
            <label htmlFor={id + key} className="font-medium">
              {label}
            </label>
            <NumericInput
              id={id + key}
              noFormat
              value={texts[key]}
              onChange={(text) => setTexts((typed) => ({ ...typed, [key]: text }))}
              onLeave={apply}
            />
          </div>
        ))}
      </div>
      <div className="mt-3 flex justify-end gap-2">
        <Button variant="ghost" size="sm" onClick={() => take(defaultThresholds)}>
          Reset
        </Button>
        <Button size="sm" onClick={apply}>
          Apply
        </Button>
      </div>
    </Popover>
  )
}
