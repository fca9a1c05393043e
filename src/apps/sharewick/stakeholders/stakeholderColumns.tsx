import { Badge } from '#core/ui/Badge.tsx'
import type { Column } from '#core/ui/DataTable.tsx'
import { HolderTypeBadge } from '../parts/HolderTypeBadge.tsx'
import { RecordName } from '../parts/RecordName.tsx'
import { useColumns } from '../parts/useColumns.ts'
import { useFigures } from '../parts/useFigures.ts'
import { useNames } from '../parts/useNames.ts'
import type { Shareholder } from '../records/shareholders.ts'

/** `ownershipOf` gives a holder's part of the issued shares, in percent. */
export function useStakeholderColumns(
  ownershipOf: (holder: Shareholder) => number,
): Column<Shareholder>[] {
  const { count, money } = useColumns()
  const { formatPercent } = useFigures()
  const { nameOf } = useNames()
  return [
    {
      id: 'name',
      header: 'Name',
      sort: (holder) => holder.name,
      cell: RecordName,
    },
    {
      id: 'type',
      header: 'Type',
      width: 96,
      sort: (holder) => holder.type,
      cell: (holder) =>
        holder.archived_at ? (
          <Badge tone="outline">Archived</Badge>
        ) : (
          <HolderTypeBadge type={holder.type} />
        ),
    },
    {
      id: 'class',
      header: 'Share class',
      width: 150,
      sort: (holder) => nameOf(holder.share_class_id),
      cell: (holder) => nameOf(holder.share_class_id),
    },
    count('shares', 'Shares', 120, (holder) => holder.shares, { summed: true }),
    {
      id: 'ownership',
      header: 'Ownership',
      align: 'right',
      width: 110,
      sort: (holder) => holder.shares,
      cell: (holder) => (holder.archived_at ? '' : formatPercent(ownershipOf(holder))),
    },
    money('invested', 'Invested', 140, (holder) => holder.invested_amount || null, {
      summed: true,
    }),
    {
      id: 'email',
      header: 'E-mail',
      sort: (holder) => holder.email,
      cell: (holder) => holder.email,
    },
  ]
}
