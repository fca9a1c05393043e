/*
 * Lists the automations that are not drip sequences, under a row of figures for the workspace. Two
 * sources meet here: the performance query supplies the table's rows and the figures, while the
 * record list supplies the full records, needed to tell drip sequences apart and to build the row
 * commands. They are joined by id, so an automation shows only once both sources have it. The
 * button in the toolbar and the registered command share one command object, and creating or
 * opening an automation both end at its own address.
 */
import { Workflow } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { matchesSearch } from '#lib/text.ts'
import { MailStateNotice } from '../parts/MailStateNotice.tsx'
import { useMarketing } from '../parts/useMarketing.ts'
import { AutomationRateBar } from './AutomationRateBar.tsx'
import { automationCommands } from './automationCommands.ts'
import { type AutomationPerformance, useAutomationPerformance } from './automationPerformance.ts'
import { automationStatus } from './automationStatus.ts'
import { type Automation, automations, isDrip } from './automations.ts'
import { triggers } from './TriggerFields.tsx'

/** The automations of the workspace, with what became of their readers. */
export default function AutomationList() {
  const { workspaceId, canEdit } = useMarketing()
  const { open } = useFrame()
  const { rows } = automations.useList(workspaceId)
  const performance = useAutomationPerformance(workspaceId)
  const [search, setSearch] = useState('')
  // Lookup shared by the filter below and the row commands, rebuilt only when the record list
  // changes.
  const byId = useMemo(() => new Map(rows.map((row) => [row.id, row])), [rows])
  // Undefined until the figures have arrived, which differs from an empty list. A row whose record
  // is not known yet is dropped, so a drip sequence cannot flash up while the records load. The
  // search is applied later, on the table's rows, so that the length of this list can tell “none
  // found” from “none yet”.
  const drawn = performance.data?.automations.filter(({ id }) => {
    const row = byId.get(id)
    return row && !isDrip(row)
  })
  const create: Command = {
    id: 'automation.new',
    label: 'New automation',
    icon: Workflow,
    available: canEdit,
    // Without a workspace nothing is made. The page can open only after the add has resolved,
    // because the address needs the new id.
    run: async () => {
      if (!workspaceId) return
      const added = await automations.add({ workspace_id: workspaceId })
      open(`automation/${(added as Automation).id}`)
    },
  }
  useCommands([create])
  // The zeros stand in while there is no data, and a zero total of entries hides the whole row of
  // figures.
  const {
    totalActive = 0,
    totalEntries = 0,
    avgConversionRate = 0,
    topPerformer,
  } = performance.data ?? {}
  return (
    <>
      <MailStateNotice />
      {totalEntries > 0 && (
        <FigureRow>
          <Figure
            label="Readers who came in"
            value={writeFigure(totalEntries)}
            detail="drip sequences included"
          />
          <Figure label="On the way now" value={writeFigure(totalActive)} />
          <Figure label="Reach the end" value={`${avgConversionRate}%`} detail="on average" />
          <Figure
            label="Does best"
            value={topPerformer ? `${topPerformer.conversionRate}%` : '—'}
            detail={topPerformer?.name}
          />
        </FigureRow>
      )}
      <Toolbar>
        <SearchField label="Search automations" value={search} onValueChange={setSearch} />
        <span className="ml-auto">
          <CommandButton command={create} variant="default" />
        </span>
      </Toolbar>
      <DataTable
        label="Automations"
        columns={automationColumns}
        rows={drawn?.filter(({ name }) => matchesSearch(search, [name]))}
        query={performance}
        fill
        rowId={({ id }) => id}
        onOpen={({ id }) => open(`automation/${id}`)}
        rowCommands={({ id }) => {
          // A performance row is not a full record, and the commands take the record, so it is
          // looked up again here.
          const row = byId.get(id)
          return row && canEdit ? automationCommands(row) : []
        }}
        empty={
          <EmptyState
            icon={Workflow}
            title={drawn?.length ? 'No automations found' : 'No automations yet'}
            description={
              drawn?.length
                ? undefined
                : 'What happens by itself when somebody joins, buys or gets a tag. The templates are a good start.'
            }
            secondaryAction={{
              label: 'See the templates',
              onClick: () => open('automations/templates'),
            }}
          />
        }
      />
    </>
  )
}

export const automationColumns: Column<AutomationPerformance>[] = [
  { id: 'name', header: 'Name', minWidth: 160, sort: ({ name }) => name, cell: ({ name }) => name },
  {
    id: 'status',
    header: 'Status',
    width: 110,
    sort: ({ status }) => status,
    cell: ({ status }) => (
      <StatusBadge tone={automationStatus(status).tone}>
        {automationStatus(status).label}
      </StatusBadge>
    ),
  },
  {
    id: 'trigger',
    header: 'Begins when a reader',
    width: 160,
    // A trigger type missing from the known choices is shown as its raw value rather than left
    // blank.
    cell: ({ triggerType }) =>
      triggers.find(({ value }) => value === triggerType)?.label ?? triggerType,
  },
  ...(
    [
      ['totalEntries', 'Came in', 100],
      ['activeNow', 'On the way', 120],
      ['failed', 'Left', 80],
    ] as const
  ).map(
    ([id, header, width]): Column<AutomationPerformance> => ({
      id,
      header,
      width,
      align: 'right',
      // The “as const” above keeps each id a literal key, so this lookup is typed. The entry for
      // failed, for example, becomes a column headed “Left”, 80 wide, that sorts by and writes
      // row.failed.
      sort: (row) => row[id],
      cell: (row) => writeFigure(row[id]),
    }),
  ),
  {
    id: 'rate',
    header: 'Reach the end',
    width: 165,
    align: 'right',
    sort: ({ conversionRate }) => conversionRate,
    cell: ({ conversionRate }) => <AutomationRateBar rate={conversionRate} />,
  },
]
