/*
 * Lists the deleted deals from the CRM state, latest deletion first, and brings them back singly
 * or as a selection. Both ways build the same command, which passes the ids to restoreDeals. Names
 * of stages and pipelines are looked up by id on rendering.
 */
import { RotateCcw, Trash2 } from 'lucide-react'
import type { Command } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { writeDay } from '#core/ui/notation.ts'
import { dayIn } from '#lib/zone.ts'
import { useMoney } from '../../parts/money.ts'
import { type Crm, useCrm } from '../../records/crm.ts'
import { SettingsEmptyState, SettingsSection } from '../SettingsSection.tsx'

type DeletedDeal = Crm['deletedDeals'][number]

const rowId = ({ id }: DeletedDeal) => id

/** Whoever may delete deals may bring them back, also those of colleagues. */
export function DeletedDeals() {
  const { deletedDeals, restoreDeals, allStages, pipelines, zone } = useCrm()
  const money = useMoney()
  // The pipeline is named only if there are several. The filter drops that false as well as names
  // that were not found, so the result may be “Sales · Offer”, just “Offer” or an empty string.
  const placeOf = ({ pipelineId, stageId }: DeletedDeal) =>
    [
      pipelines.length > 1 && pipelines.find(({ id }) => id === pipelineId)?.name,
      allStages.find(({ id }) => id === stageId)?.name,
    ]
      .filter(Boolean)
      .join(' · ')
  const columns: Column<DeletedDeal>[] = [
    { id: 'title', header: 'Deal', minWidth: 160, cell: (d) => d.title, sort: (d) => d.title },
    {
      id: 'company',
      header: 'Company',
      width: 140,
      spare: 1,
      cell: (d) => d.companyName,
      sort: (d) => d.companyName,
    },
    { id: 'stage', header: 'Stage', width: 120, spare: 2, cell: placeOf, sort: placeOf },
    {
      id: 'value',
      header: 'Value',
      width: 120,
      align: 'right',
      cell: (d) => money(d.value, d.currency),
    },
    {
      id: 'deleted',
      header: 'Deleted',
      width: 112,
      // The day depends on the zone: 23:30 UTC is already the next day two hours further east.
      cell: (d) => writeDay(dayIn(zone, d.deletedAt)),
      // Sorts by the raw time instead of the written day, so deals deleted on the same day keep
      // their order.
      sort: (d) => d.deletedAt,
    },
  ]
  // Takes a list even for one deal, so that row and selection share one command.
  const bringBack = (rows: readonly DeletedDeal[]): Command => ({
    id: 'deals.restore',
    label: 'Bring back',
    icon: RotateCcw,
    run: () => restoreDeals(rows.map(rowId)),
  })
  return (
    <SettingsSection
      title="Deleted Deals"
      description="They can come back for 30 days, with all that belongs to them."
    >
      <DataTable
        label="Deleted deals"
        className="max-h-96"
        columns={columns}
        rows={deletedDeals}
        rowId={rowId}
        defaultSort={{ column: 'deleted', direction: 'desc' }}
        rowCommands={(deal) => [bringBack([deal])]}
        selectionCommands={(deals) => [bringBack(deals)]}
        empty={
          <SettingsEmptyState
            icon={Trash2}
            title="No deleted deals"
            description="What somebody deletes waits here."
          />
        }
      />
    </SettingsSection>
  )
}
