import { CircleAlert, CircleCheck, OctagonPause, TriangleAlert } from 'lucide-react'
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import type { Icon } from '#core/ui/icon.ts'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import type { CreditLevel } from '#lib/trade/creditStatus.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useCreditStatus } from './credit.ts'

const looks: Record<CreditLevel, { icon: Icon; tone: Tone; label?: string }> = {
  ok: { icon: CircleCheck, tone: 'success' },
  warning: { icon: TriangleAlert, tone: 'warning', label: 'Near limit' },
  over: { icon: CircleAlert, tone: 'destructive', label: 'Over' },
  hold: { icon: OctagonPause, tone: 'destructive', label: 'Hold' },
}

/** How a customer stands against their credit limit; nothing where there is none to speak of. */
export function CreditStatusBadge({ contactId }: { contactId: string }) {
  const formats = useFinanceFormats()
  const status = useCreditStatus(contactId)
  if (!status || (status.level === 'ok' && status.limit === null)) return null
  const { icon: Sign, tone, label } = looks[status.level]
  const money = (amount: number) => formats.money(amount, status.currency)
  return (
    <Tooltip
      content={
        <>
          <p>{status.message}</p>
          <p>Outstanding: {money(status.outstanding)}</p>
          {status.limit !== null && <p>Limit: {money(status.limit)}</p>}
          {status.rollupToParent && <p>Rolls up to parent account</p>}
        </>
      }
    >
      <span>
        <Badge tone={tone}>
          <Sign aria-hidden className="size-3" />
          {label ?? `${Math.round((status.utilization ?? 0) * 100)}%`}
        </Badge>
      </span>
    </Tooltip>
  )
}
