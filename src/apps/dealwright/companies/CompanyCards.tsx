/*
 * Lays out companies as a grid of cards with their health, open and won amounts, number of deals
 * and last activity. The order and the card renderer are each memoized, so a new list sorts again
 * without making a new renderer. A click passes the company's id to the caller.
 */
import { useMemo } from 'react'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { counted } from '#core/ui/notation.ts'
import { CardGrid } from '#core/views/CardGrid.tsx'
import { CardTitle } from '#core/views/CardTitle.tsx'
import { type CompanyRollup, classifyCompanyHealth } from '#lib/deals/companies.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { useMoney } from '../parts/money.ts'
import { companyHealthLooks } from './companyHealthLooks.ts'

interface CompanyCardsProps {
  companies: readonly CompanyRollup[]
  onOpen: (id: string) => void
}

const idOf = ({ id }: CompanyRollup) => id
const nameOf = ({ name }: CompanyRollup) => name

/** Companies side by side, those that buy most first. */
export function CompanyCards({ companies, onOpen }: CompanyCardsProps) {
  const money = useMoney()
  const ordered = useMemo(() => {
    // Open and won amounts weigh the same: 5,000 open with nothing won stands before 1,000 open
    // with 3,000 won. The sort copies the list, so the caller's array keeps its order.
    const worth = ({ totalPipeline, wonValue }: CompanyRollup) => totalPipeline + wonValue
    return companies.toSorted((a, b) => worth(b) - worth(a))
  }, [companies])
  // One moment serves all cards, so their ages are measured alike. It is taken anew when money
  // changes, not on each render.
  const renderItem = useMemo(() => {
    const now = new Date()
    return (company: CompanyRollup) => {
      const { tone, label } = companyHealthLooks[classifyCompanyHealth(company)]
      return (
        <span className="flex h-28 flex-col gap-1 p-3">
          <CardTitle className="truncate font-medium">{company.name}</CardTitle>
          <StatusBadge tone={tone}>{label}</StatusBadge>
          <span className="mt-auto flex justify-between gap-2 tabular-nums">
            <span className="font-medium">{money(company.totalPipeline)}</span>
            {company.wonValue > 0 && (
              <span className="text-success">{money(company.wonValue)} won</span>
            )}
          </span>
          <span className="flex justify-between gap-2 text-muted-foreground text-xs">
            {counted(company.deals.length, 'deal')}
            <span>{timeAgo(company.lastActivity ?? '', now)}</span>
          </span>
        </span>
      )
    }
  }, [money])
  // The item height has to match the card: h-28 is 112 pixels at the usual root size, and the
  // border adds one above and one below, which makes 114. Change them together.
  return (
    <CardGrid
      label="Companies"
      items={ordered}
      itemId={idOf}
      itemName={nameOf}
      renderItem={renderItem}
      minWidth={240}
      itemHeight={114}
      itemClass="rounded-lg border bg-card hover:border-input"
      onOpen={({ id }) => onOpen(id)}
      className="max-h-none min-h-0 flex-1"
    />
  )
}
