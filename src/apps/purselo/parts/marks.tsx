import { Badge, StatusBadge } from '#core/ui/Badge.tsx'
import { capitalize } from '#lib/text.ts'
import { committeeStatuses, dealOutcomes, sectorColors, warmths } from '../records/choices.ts'
import { useDealFlowState } from '../records/dealFlow.ts'
import type { FundDeal } from '../records/records.ts'

/** A deal's stage on a ground of its colour; nothing where no stage has that id. */
export function StageTag({ stageId }: { stageId: string }) {
  const stage = useDealFlowState().stageOf(stageId)
  if (!stage) return null
  return (
    <span
      className="inline-flex h-5 max-w-full items-center gap-1.5 rounded-sm px-1.5 align-middle font-medium text-xs"
      style={{ background: `${stage.color}12` }}
    >
      <span
        aria-hidden
        className="size-1.5 shrink-0 rounded-full"
        style={{ background: stage.color }}
      />
      <span className="truncate">{stage.name}</span>
    </span>
  )
}

/** How a deal ended, or that it is open. */
export function OutcomeTag({ deal: { outcome } }: { deal: FundDeal }) {
  const { label = outcome, tone } = dealOutcomes[outcome] ?? {}
  return <StatusBadge tone={tone}>{label}</StatusBadge>
}

/** The colour marks the word, and doesn't have to carry it: not all of them can be read on both grounds. */
export const SectorTag = ({ sector }: { sector: string }) => (
  <span className="inline-flex max-w-full items-center gap-1.5">
    <span
      aria-hidden
      className="size-1.5 shrink-0 rounded-full"
      style={{ background: sectorColors[sector] ?? sectorColors.Other }}
    />
    <span className="truncate">{sector}</span>
  </span>
)

export const CommitteeTag = ({ status }: { status: string }) => (
  <Badge tone={committeeStatuses[status]?.tone}>{capitalize(status)}</Badge>
)

export const WarmthTag = ({ warmth }: { warmth: string }) => (
  <StatusBadge tone={warmths[warmth]?.tone ?? 'primary'}>
    {warmths[warmth]?.label ?? capitalize(warmth)}
  </StatusBadge>
)
