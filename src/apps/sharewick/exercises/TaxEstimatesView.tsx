import { Calculator, Download } from 'lucide-react'
import { useMemo, useState } from 'react'
import { saveTableFile } from '#core/files/saveTextFile.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { DialogBody, Sheet } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { toast } from '#core/ui/toast.tsx'
import { localToday } from '#lib/day.ts'
import { taxTables } from '#lib/grants/taxTables.ts'
import { fileNamePart } from '#lib/text.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { GrantHolder } from '../parts/GrantHolder.tsx'
import { joinQueries } from '../parts/joinQueries.ts'
import { StoredStatus } from '../parts/StoredStatus.tsx'
import { useColumns } from '../parts/useColumns.ts'
import { useGrants } from '../records/grants.ts'
import { ExerciseTaxBreakdown } from './ExerciseTaxBreakdown.tsx'
import { exerciseStatuses, useExerciseRequests } from './exerciseRequests.ts'
import { type EstimatedRequest, taxEstimatesCsv } from './taxEstimatesCsv.ts'
import { useTaxEstimate } from './useTaxEstimate.ts'

/** What every requested exercise costs its holder in tax, as far as that can be known. */
export default function TaxEstimatesView() {
  const { company, companyId, settings, format } = useEquity()
  const { query } = useExerciseRequests(companyId)
  const grants = useGrants(companyId)
  const { count, money } = useColumns()
  const estimateTax = useTaxEstimate()
  const [opened, setOpened] = useState<EstimatedRequest>()
  const table = taxTables[settings.region]

  const rows = useMemo(() => {
    if (!query.data || !grants.query.data) return undefined
    const byId = new Map(grants.query.data.map((grant) => [grant.id, grant]))
    return query.data.flatMap((request) => {
      const grant = byId.get(request.grant_id)
      return grant ? [{ request, grant, estimate: estimateTax(request, grant) }] : []
    })
  }, [query.data, grants.query.data, estimateTax])

  const exportAll: Command = {
    id: 'tax-estimates.export',
    label: 'Export',
    icon: Download,
    available: Boolean(rows?.length),
    run: () => {
      const name = `tax-estimates-${fileNamePart(company.name)}-${localToday()}.csv`
      saveTableFile(name, taxEstimatesCsv(rows ?? []))
      toast.success('Tax estimates exported')
    },
  }
  useCommands([exportAll])

  const columns: Column<EstimatedRequest>[] = [
    {
      id: 'holder',
      header: 'Holder',
      sort: ({ grant }) => grant.recipient_name,
      cell: GrantHolder,
    },
    count('shares', 'Options', 100, ({ request }) => request.shares),
    money('gain', 'Gain', 135, ({ estimate }) => estimate.bargainElement),
    money('federal', 'Federal tax', 135, ({ estimate }) => estimate.federalTax, { hidden: true }),
    money('state', 'State tax', 135, ({ estimate }) => estimate.stateTax, { hidden: true }),
    money('tax', 'Tax', 135, ({ estimate }) => estimate.totalTax),
    money('withheld', 'Withheld', 135, ({ estimate }) => estimate.employerWithholding, {
      hidden: true,
    }),
    money('cash', 'Cash required', 145, ({ estimate }) => estimate.cashRequired),
    {
      id: 'status',
      header: 'Status',
      width: 100,
      sort: ({ request }) => request.status,
      cell: ({ request }) => <StoredStatus status={request.status} words={exerciseStatuses} />,
    },
  ]

  return (
    <>
      <Toolbar>
        <p className="min-w-0 flex-1 text-muted-foreground">
          Estimates, not tax advice. {table.source}, {table.validFor}.
        </p>
        <CommandButton command={exportAll} variant="ghost" size="sm" />
      </Toolbar>
      <DataTable
        label="Tax estimates"
        columns={columns}
        rows={rows}
        query={joinQueries([query, grants.query])}
        fill
        rowId={({ request }) => request.id}
        onOpen={setOpened}
        empty={
          <EmptyState
            icon={Calculator}
            title="No estimates yet"
            description="Each requested exercise gets an estimate of the tax that its holder will owe."
          />
        }
      />
      <Sheet
        open={opened !== undefined}
        onOpenChange={() => setOpened(undefined)}
        title={opened?.grant.recipient_name}
        description={opened && `Exercise of ${format.formatNumber(opened.request.shares)} options`}
      >
        <DialogBody>
          {opened && <ExerciseTaxBreakdown estimate={opened.estimate} className="md:grid-cols-1" />}
        </DialogBody>
      </Sheet>
    </>
  )
}
