/*
 * Builds the investor column for tables whose rows carry an `investor`, whatever else they hold.
 * It is a function so that each table gets the column typed for its own row.
 */
import type { Column } from '#core/ui/DataTable.tsx'
import type { FundraiseInvestor } from '#lib/fundraising/records.ts'
import { WarmthDot } from '../parts/marks.tsx'

/** Who it is, as the first column of a table. */
export const investorColumn = <Row extends { investor: FundraiseInvestor }>(): Column<Row> => ({
  id: 'name',
  header: 'Investor',
  // Sorts by the person's name alone; the firm beside it has no influence.
  sort: ({ investor }) => investor.name,
  // The name takes at most three fifths of the width and does not shrink, so a long firm is cut
  // off first.
  cell: ({ investor: { name, firm, warmth } }) => (
    <span className="flex min-w-0 items-center gap-2">
      <WarmthDot warmth={warmth} />
      <span className="max-w-3/5 shrink-0 truncate font-medium">{name}</span>
      <span className="truncate text-muted-foreground">{firm}</span>
    </span>
  ),
})
