import { useState } from 'react'
import { useEquity } from '../frame/EquityProvider.tsx'
import { OwnershipChartTooltip } from './OwnershipChartTooltip.tsx'
import { OwnershipLegend } from './OwnershipLegend.tsx'
import { OwnershipRing } from './OwnershipRing.tsx'
import { sliceColor } from './sliceColor.ts'
import type { Slice } from './slices.ts'

interface OwnershipChartProps {
  /** What is divided, as in "Fully diluted". */
  label: string
  /** What is counted. */
  unit: 'shares' | 'securities'
  total: number
  slices: Slice[]
  colorOf?: (slice: Slice, position: number) => string
  onOpen: (rowId: string) => void
}

/** A ring and its legend; pointing at one marks the other. */
export function OwnershipChart({
  label,
  unit,
  total,
  slices,
  colorOf = sliceColor,
  onOpen,
}: OwnershipChartProps) {
  const { format } = useEquity()
  const [active, setActive] = useState<string>()
  return (
    <figure aria-label={label} className="@container">
      <div className="grid justify-items-center gap-x-8 gap-y-4 @2xl:grid-cols-[15rem_minmax(0,1fr)]">
        <OwnershipRing
          slices={slices}
          colorOf={colorOf}
          active={active}
          onActivate={setActive}
          tooltip={(slice) => <OwnershipChartTooltip slice={slice} unit={unit} />}
        >
          <p className="font-semibold text-lg tabular-nums tracking-tight">
            {format.formatNumber(total)}
          </p>
          <p className="text-muted-foreground text-xs">{label}</p>
        </OwnershipRing>
        <OwnershipLegend
          label={label}
          slices={slices}
          colorOf={colorOf}
          onActivate={setActive}
          onOpen={onOpen}
        />
      </div>
    </figure>
  )
}
