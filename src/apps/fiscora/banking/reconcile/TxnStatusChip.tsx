import { Badge, type Tone } from '#core/ui/Badge.tsx'

const chips: Record<string, { label: string; tone: Tone }> = {
  reconciled: { label: 'reconciled', tone: 'success' },
  posted: { label: 'posted', tone: 'success' },
  categorized: { label: 'categorized', tone: 'primary' },
  ai_suggested: { label: 'ai', tone: 'warning' },
  uncategorized: { label: 'uncategorized', tone: 'neutral' },
  excluded: { label: 'excluded', tone: 'outline' },
}

interface TxnStatusChipProps {
  status: string
  journalEntryId?: string | null
}

export function TxnStatusChip({ status, journalEntryId }: TxnStatusChipProps) {
  const { label, tone } = chips[status] ?? chips.uncategorized!
  return (
    <span title={journalEntryId ? `Journal entry ${journalEntryId.slice(0, 8)}…` : undefined}>
      <Badge tone={tone} className="h-4.5 px-1 font-normal">
        {label}
        {journalEntryId && ' · JE'}
      </Badge>
    </span>
  )
}
