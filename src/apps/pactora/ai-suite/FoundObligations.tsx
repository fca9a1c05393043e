/*
 * Lays out one obligation that the model found, with its priority coloured by urgency. It returns
 * a bare fragment, so the box around it is up to whoever renders it.
 */
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import type { FoundObligation } from './contractAi.ts'

/**
 * Keyed by the priority union, so a new priority doesn't compile until it has a tone here.
 */
const tones: Record<FoundObligation['priority'], Tone> = {
  high: 'destructive',
  medium: 'warning',
  low: 'success',
}

export const ObligationFacts = ({ obligation }: { obligation: FoundObligation }) => (
  <>
    <span className="flex flex-wrap items-center gap-1.5">
      <Badge tone={tones[obligation.priority]}>{obligation.priority}</Badge>
      <Badge tone="outline">{obligation.type}</Badge>
      <span className="text-muted-foreground text-xs">Due: {obligation.due_date_text}</span>
    </span>
    <span className="mt-1 block">{obligation.description}</span>
    <span className="block text-muted-foreground text-xs">
      Obligated: {obligation.obligated_party}
    </span>
  </>
)
