import { BookUp, Check, Undo2, X } from 'lucide-react'
import { RecordLink } from '#core/apps/RecordLink.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { postingEntryText } from '#lib/grants/postings.ts'
import { formatCurrencyValue } from '#lib/money.ts'
import { toNumber } from '#lib/number.ts'
import { readFilled, readObject } from '#lib/read.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { StoredStatus } from '../parts/StoredStatus.tsx'
import { type JournalPosting, postingStatuses } from './journalPostings.ts'
import { MissingRateLink } from './MissingRateLink.tsx'

interface JournalPostingRowProps {
  posting: JournalPosting
  /** Without it the button stays disabled: there are no books to post to, or not for this person. */
  onPost?: () => unknown
  /** Missing once it has been reversed. */
  onReverse?: () => unknown
}

export function JournalPostingRow({ posting, onPost, onReverse }: JournalPostingRowProps) {
  const { settings } = useEquity()
  const { kind, status, currency } = posting
  const isExpense = kind === 'sbc_expense'
  const Icon = isExpense ? BookUp : Undo2
  const reason = readFilled(readObject(posting.payload).reason)
  const period = new Date(posting.period_year, posting.period_month - 1).toLocaleDateString('en', {
    month: 'long',
    year: 'numeric',
  })

  return (
    <article className="flex items-center gap-3 px-4 py-2.5">
      <Icon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
      <div className="min-w-0 flex-1">
        <p className="flex items-center gap-2">
          <span className="font-medium">{period}</span>
          <StoredStatus status={status} words={postingStatuses} />
          {status === 'posted' && <Check aria-hidden className="size-3.5 text-success" />}
          {status === 'failed' && <X aria-hidden className="size-3.5 text-destructive" />}
          {posting.scope === 'grant' && <Badge tone="outline">grant</Badge>}
        </p>
        <p className="truncate text-muted-foreground text-xs">
          {[postingEntryText(kind), reason && `Reason: ${reason}`].filter(Boolean).join(' · ')}
          {posting.error_message && (
            <span title={posting.error_message} className="text-destructive">
              {' '}
              · {posting.error_message}
            </span>
          )}
        </p>
      </div>
      <MissingRateLink posting={posting} />
      {posting.journal_entry_id && posting.ledgra_company_id && (
        <RecordLink
          table="ledgra_journal_entries"
          id={posting.journal_entry_id}
          companyId={posting.ledgra_company_id}
        >
          Journal entry
        </RecordLink>
      )}
      <span className="w-32 text-right tabular-nums">
        {formatCurrencyValue(toNumber(posting.amount), currency, { locale: settings.locale })}
      </span>
      <span className="flex w-30 justify-end">
        {status !== 'posted' && (
          <Button size="sm" variant="outline" disabled={!onPost} onClick={onPost}>
            Post to Fiscora
          </Button>
        )}
        {status === 'posted' && isExpense && onReverse && (
          <Button size="sm" variant="outline" onClick={onReverse}>
            Reverse
          </Button>
        )}
      </span>
    </article>
  )
}
