/*
 * Shows one finding as a card, with icon and colours taken from its status and a second badge from
 * its severity. The table of statuses is exported, so that the filter buttons above the findings
 * use the same labels, icons and order. Quote and remediation appear only when they hold text.
 */
import { CircleAlert, CircleCheck, TriangleAlert } from 'lucide-react'
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { capitalize } from '#lib/text.ts'
import type { Finding } from '../records/findings.ts'

/**
 * The keys are the values of a finding's status. A new status needs an entry here before a card
 * can show it, since the card looks it up with no fallback.
 */
export const complianceStatuses = {
  compliant: { label: 'Compliant', tone: 'success', icon: CircleCheck, ink: 'text-success' },
  warning: { label: 'Warning', tone: 'warning', icon: TriangleAlert, ink: 'text-warning' },
  'non-compliant': {
    label: 'Non-Compliant',
    tone: 'destructive',
    icon: CircleAlert,
    ink: 'text-destructive',
  },
} as const

/**
 * A severity that isn't listed falls back to the neutral tone.
 */
const severities: Record<string, Tone | undefined> = {
  high: 'destructive',
  medium: 'warning',
  low: 'primary',
}

/** What was found for one requirement, with the words that it is about. */
export function FindingCard({ finding }: { finding: Finding }) {
  const { requirement, category, severity, status, details, quote, remediation } = finding
  const { date } = useNotation()
  const look = complianceStatuses[status as keyof typeof complianceStatuses]
  return (
    <Card className="flex gap-3">
      <look.icon aria-hidden className={`mt-0.5 size-5 shrink-0 ${look.ink}`} />
      <div className="flex min-w-0 flex-1 flex-col gap-2">
        <div className="flex flex-wrap items-center gap-2">
          <h2 className="font-semibold">{requirement}</h2>
          <Badge tone={look.tone}>{look.label}</Badge>
          <Badge tone={severities[severity] ?? 'neutral'}>{capitalize(severity)}</Badge>
        </div>
        <p>{details}</p>
        {quote && (
          <blockquote className="border-l-2 pl-3 text-muted-foreground">“{quote}”</blockquote>
        )}
        {remediation && (
          <p>
            <span className="font-medium">What to change:</span> {remediation}
          </p>
        )}
        <p className="text-muted-foreground text-xs">
          {category} · {date(finding.checked_at)}
        </p>
      </div>
    </Card>
  )
}
