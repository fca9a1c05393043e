import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { Figure } from '#core/ui/Figure.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Tooltip } from '#core/ui/Tooltip.tsx'

const dayLength = 86_400_000
const ageTone = (days: number): Tone =>
  days >= 7 ? 'destructive' : days >= 3 ? 'warning' : 'neutral'

/** How long ago an application was handed in. */
export function SubmittedAgeBadge({ submittedAt }: { submittedAt: string }) {
  const { moment: writeMoment } = useNotation()
  const days = Math.max(0, Math.floor((Date.now() - Date.parse(submittedAt)) / dayLength))
  return (
    <Tooltip content={`Submitted ${writeMoment(submittedAt)}`}>
      <span>
        <Badge tone={ageTone(days)}>{days}d</Badge>
      </span>
    </Tooltip>
  )
}

/** How long an application has been where it is. While the applicant has it, nobody is late. */
export function StageAgeBadge({ days, isPaused }: { days?: number; isPaused?: boolean }) {
  if (days === undefined) return '—'
  return (
    <Badge tone={isPaused ? 'neutral' : ageTone(days)}>
      {days}d{isPaused && ' · paused'}
    </Badge>
  )
}

interface LoanFigureProps {
  label: string
  value: string | number
  tone?: 'emerald' | 'red'
}

const ink = (tone: LoanFigureProps['tone']) =>
  cn(tone === 'emerald' && 'text-success', tone === 'red' && 'text-destructive')

export const LoanStatTile = ({ label, value, tone, hint }: LoanFigureProps & { hint?: string }) => (
  <Figure label={label} value={<span className={ink(tone)}>{value}</span>} detail={hint} />
)

export const LoanSummaryCard = ({ label, value, tone }: LoanFigureProps) => (
  <Figure label={label} value={<span className={ink(tone)}>{value}</span>} exact={String(value)} />
)
