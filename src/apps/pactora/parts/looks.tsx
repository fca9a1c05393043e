/*
 * Turns the raw codes and numbers of a contract into what the reader sees. Badges and labels look
 * a code up in the shared tables and fall back when it is unknown, so an odd value in a row
 * doesn't break a list. riskOf feeds RiskScoreBar: it gives null for a contract without analysis,
 * and the bar then shows a dash.
 */
import { Badge, StatusBadge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { writeMoney } from '#core/ui/notation.ts'
import {
  contractPriorities,
  contractStatuses,
  contractTypes,
  kindOf,
  riskLevelForScore,
  riskLevels,
} from '#lib/contracts/contracts.ts'

export function ContractStatusBadge({ status }: { status: string }) {
  const look = kindOf(contractStatuses, status)
  return <StatusBadge tone={look?.tone}>{look?.label ?? status}</StatusBadge>
}

export function ContractPriorityBadge({ priority }: { priority: string }) {
  // An unknown priority is shown as medium, label included, whereas an unknown status or risk
  // level shows its own code.
  const look = kindOf(contractPriorities, priority) ?? contractPriorities.medium
  return <Badge tone={look.tone}>{look.label}</Badge>
}

export function RiskLevelBadge({ level }: { level: string }) {
  const look = kindOf(riskLevels, level)
  return <Badge tone={look?.tone ?? 'outline'}>{look?.label ?? level}</Badge>
}

export const typeLabel = (type: string) => kindOf(contractTypes, type)?.label ?? type

export const formatContractValue = (value: number | null, currency: string) =>
  value === null ? '—' : writeMoney(value, currency)

/** The risk of a contract that somebody judged; of others nothing is known. */
export function RiskScoreBar({ score }: { score: number | null }) {
  if (score === null) return <span className="text-muted-foreground">—</span>
  // The level sets colour and tooltip. The bar is capped at 100 but the number isn't: 120 fills it
  // and still reads 120.
  const { color, label } = riskLevels[riskLevelForScore(score)]
  return (
    <span className="flex min-w-20 items-center gap-2" title={`${label} risk`}>
      <Bar fraction={Math.min(score, 100) / 100} color={color} className="flex-1" />
      <span className="w-6 text-right text-xs tabular-nums">{score}</span>
    </span>
  )
}

export const riskOf = ({
  risk_score,
  analyzed_at,
}: {
  risk_score: number
  analyzed_at: string | null
}) => (analyzed_at ? risk_score : null)
