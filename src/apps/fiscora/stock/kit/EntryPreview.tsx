import { useFinanceFormats } from '../../frame/formats.ts'
import type { PostingLine } from './postingLines.ts'
import { useDefaultAccounts } from './useDefaultAccounts.ts'

/** What a document will post, before it does. */
export function EntryPreview({ lines }: { lines: readonly PostingLine[] }) {
  const { accounts } = useDefaultAccounts()
  const { money } = useFinanceFormats()
  if (lines.length === 0) return null
  return (
    <ul aria-label="Journal entry" className="flex flex-wrap gap-x-5 gap-y-1 text-xs">
      {lines.map(({ account_id, debit, credit }) => {
        const account = accounts.find(({ id }) => id === account_id)
        return (
          <li key={`${account_id}${debit > 0}`} className="tabular-nums">
            <span className="text-muted-foreground">{debit > 0 ? 'Debit' : 'Credit'}</span>{' '}
            {account?.name} <span className="font-medium">{money(debit || credit)}</span>
          </li>
        )
      })}
    </ul>
  )
}
