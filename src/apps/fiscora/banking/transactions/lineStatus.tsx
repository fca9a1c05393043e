import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import type { BankTransactionStatus } from '#lib/banking/bankTransactions.ts'

const lineStatuses: Record<
  BankTransactionStatus,
  { label: string; tone: Tone; description: string }
> = {
  uncategorized: {
    label: 'To review',
    tone: 'warning',
    description: 'Nobody has said yet what this was.',
  },
  ai_suggested: {
    label: 'Suggested',
    tone: 'warning',
    description: 'A suggestion waits for someone to confirm it.',
  },
  categorized: {
    label: 'Ready to post',
    tone: 'neutral',
    description: 'It has an account, and isn’t in the ledger yet.',
  },
  posted: { label: 'Posted', tone: 'success', description: 'It is in the ledger.' },
  excluded: { label: 'Left out', tone: 'neutral', description: 'It stays out of the books.' },
  reconciled: {
    label: 'Reconciled',
    tone: 'success',
    description: 'A signed-off reconciliation covers it.',
  },
}

export function LineStatus({ status }: { status: string }) {
  const { label, tone, description } =
    lineStatuses[status as BankTransactionStatus] ?? lineStatuses.uncategorized
  return (
    <span title={description} className="flex min-w-0">
      <StatusBadge tone={tone}>{label}</StatusBadge>
    </span>
  )
}
