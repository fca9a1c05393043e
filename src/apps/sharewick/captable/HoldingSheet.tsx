import { ArrowRight } from 'lucide-react'
import { DialogBody, Sheet } from '#core/ui/Dialog.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { allRows } from '#lib/equity/fullyDiluted.ts'
import { holderType, withoutEmptied } from '#lib/equity/holders.ts'
import { sum } from '#lib/number.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useOfferedViews } from '../frame/navigation/useOfferedViews.ts'
import type { Capital } from '../parts/useCapTable.ts'
import { useFigures } from '../parts/useFigures.ts'
import { useNames } from '../parts/useNames.ts'
import { writeTotals } from '../parts/writeTotals.ts'

interface Position {
  id: string
  label: string
  detail: string
  shares: number
  /** Where the record is kept. */
  place: string
}

interface HoldingSheetProps {
  /** Of the cap table; without one the sheet stays closed. */
  rowId: string | undefined
  capital: Capital
  onClose: () => void
}

/** Everything that a line of the cap table is made of, so that its figures can be checked. */
export function HoldingSheet({ rowId, capital, onClose }: HoldingSheetProps) {
  const { format, navigate } = useEquity()
  const offered = useOfferedViews()
  const { formatPercent, formatPrice } = useFigures()
  const { nameOf } = useNames()
  const { table, shareholders, grants, warrants, safes, issuedOnly } = capital
  const row = allRows(table).find(({ id }) => id === rowId)
  if (!row) return null
  const isOwn = ({ id }: { id: string }) => table.rowIdOf(id) === row.id
  const { formatNumber, formatDate, formatCurrency } = format

  const positions: Position[] = [
    ...withoutEmptied(shareholders.filter(isOwn)).map((holding) => ({
      id: holding.id,
      label: nameOf(holding.share_class_id) ?? 'Shares without a class',
      detail: [
        table.sharesOf(holding.id) !== holding.shares &&
          `${formatNumber(holding.shares)} shares, as converted`,
        holding.invested_amount && `${formatCurrency(holding.invested_amount)} invested`,
      ]
        .filter(Boolean)
        .join(' · '),
      shares: table.sharesOf(holding.id),
      place: 'stakeholders',
    })),
    ...grants.filter(isOwn).map((grant) => ({
      id: grant.id,
      label: 'Options',
      detail: `Granted ${formatDate(grant.grant_date)} at ${formatPrice(grant.strike_price)}`,
      shares: table.sharesOf(grant.id),
      place: 'grants/options',
    })),
    ...warrants.filter(isOwn).map((warrant) => ({
      id: warrant.id,
      label: 'Warrant',
      detail: `Issued ${formatDate(warrant.issue_date)} at ${formatPrice(warrant.strike_price)}`,
      shares: table.sharesOf(warrant.id),
      place: 'instruments/warrants',
    })),
  ]
  const converted = safes.filter(isOwn)
  if (converted.length > 0) {
    const invested = converted.map(({ investment_amount: amount, currency }) => ({
      amount,
      currency,
    }))
    positions.push({
      id: 'converted',
      label: 'SAFEs and notes, as converted',
      detail: `${writeTotals(invested, formatCurrency)} invested`,
      shares: sum(converted.map(({ id }) => table.sharesOf(id))),
      place: 'instruments/safes',
    })
  }

  return (
    <Sheet open onOpenChange={onClose} title={row.name} description={holderType(row.type)?.label}>
      <DialogBody>
        <FigureRow>
          {!issuedOnly && (
            <Figure label="Fully diluted" value={formatPercent(row.fullyDilutedPct)} />
          )}
          <Figure label="Ownership" value={formatPercent(row.ownershipPct)} />
          <Figure label="Votes" value={formatPercent(row.votingPct)} />
        </FigureRow>
        <ul className="divide-y">
          {positions.map(({ id, label, detail, shares, place }) => (
            <li key={id} className="flex items-center gap-2 py-2.5">
              <span className="min-w-0 flex-1">
                <span className="block truncate font-medium">{label}</span>
                <span className="block truncate text-muted-foreground text-xs">{detail}</span>
              </span>
              <span className="tabular-nums">{formatNumber(shares)}</span>
              {offered.some(({ key }) => key === place.split('/')[0]) ? (
                <IconButton
                  icon={ArrowRight}
                  size="icon-sm"
                  label={`Go to ${label}`}
                  onClick={() => navigate(place)}
                />
              ) : (
                <span className="w-7" />
              )}
            </li>
          ))}
          <li className="flex justify-between py-2.5 pr-9 font-semibold">
            Total <span className="tabular-nums">{formatNumber(row.totalSecurities)}</span>
          </li>
        </ul>
      </DialogBody>
    </Sheet>
  )
}
