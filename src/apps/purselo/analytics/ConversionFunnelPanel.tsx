/*
 * Draws the funnel of open deals, one row for each stage, from what `conversionFunnel` worked out.
 * The numbers, the order and the widths are all settled there; this component only chooses how to
 * show them. The percentage at the right compares a stage with the one before it.
 */
import { useMemo } from 'react'
import { cn } from '#core/ui/cn.ts'
import { writeFigure } from '#core/ui/notation.ts'
import { Panel } from '#core/ui/Panel.tsx'
import { Millions } from '../parts/money.tsx'
import type { FundDeal, FundStage } from '../records/records.ts'
import { conversionClass, conversionFunnel } from './conversionFunnel.ts'

interface ConversionFunnelPanelProps {
  deals: readonly FundDeal[]
  stages: readonly FundStage[]
}

export function ConversionFunnelPanel({ deals, stages }: ConversionFunnelPanelProps) {
  // With 4, 3 and 3 open deals in three stages, the cumulative counts are 10, 6 and 3. That gives
  // widths of 100, 60 and 30 percent and conversions of none, 60% and 50%. The figure inside a bar
  // is the stage's own count, not the cumulative one.
  const rows = useMemo(() => conversionFunnel(deals, stages), [deals, stages])
  // The background appends two hex digits of alpha to the stage's colour, so `color` has to be a
  // six-digit hex value: `#6366f1` becomes `#6366f120`.
  return (
    <Panel title="Conversion Funnel">
      <p className="-mt-3 text-muted-foreground text-xs">
        Cumulative deal flow through pipeline stages
      </p>
      <ol className="flex flex-col">
        {rows.map(({ id, name, color, count, value, width, conversion, isCompared }, i) => (
          <li
            key={id}
            className="grid grid-cols-[minmax(3rem,7rem)_1fr_2.5rem] items-center gap-x-3"
          >
            {i > 0 && <span aria-hidden className="col-start-2 mx-auto h-1.5 w-px bg-border" />}
            <span className="col-start-1 truncate text-xs" title={name}>
              {name}
            </span>
            <span
              className="mx-auto flex h-8 min-w-34 items-center justify-between gap-2 overflow-hidden rounded-sm border-l-[3px] px-2 text-xs tabular-nums"
              style={{ width: `${width}%`, background: `${color}20`, borderColor: color }}
            >
              <span className="shrink-0 font-medium">{writeFigure(count)} deals</span>
              <Millions amount={value} className="truncate text-muted-foreground" />
            </span>
            <span
              className={cn(
                'text-right font-medium text-xs tabular-nums',
                conversion !== undefined && isCompared
                  ? conversionClass(conversion)
                  : 'text-muted-foreground',
              )}
            >
              {conversion !== undefined && `${conversion}%`}
            </span>
          </li>
        ))}
      </ol>
    </Panel>
  )
}
