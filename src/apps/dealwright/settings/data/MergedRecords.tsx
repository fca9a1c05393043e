/*
 * Shows the merges of a workspace that are recent enough to be undone and have not been undone
 * yet, latest first. The list comes from the merges collection and is narrowed down here on each
 * render. Taking one back passes the id of the merge, not of a merged record.
 */
import { Merge, RotateCcw } from 'lucide-react'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { writeDay } from '#core/ui/notation.ts'
import { dayIn } from '#lib/zone.ts'
import { merges, undoMerge } from '../../duplicates/merge.ts'
import { useCrm } from '../../records/crm.ts'
import { SettingsEmptyState, SettingsSection } from '../SettingsSection.tsx'

type Merged = ReturnType<typeof merges.useList>['rows'][number]

/**
 * In milliseconds, to be compared with Date.now(): 30 days of 86,400,000 make 2,592,000,000.
 */
const month = 30 * 86_400_000
/**
 * The keys are plain strings to the type checker, so a kind not listed here compiles and leaves
 * its cell empty.
 */
const kinds: Record<string, string> = { deals: 'Deal', contacts: 'Contact', companies: 'Company' }
const formerOf = ({ former }: Merged) => former.join(', ')

/** What went into another record can come out again, as deleted deals can. */
export function MergedRecords() {
  const { workspaceId, zone, canEdit } = useCrm()
  const { rows } = merges.useList(workspaceId)
  // A merge made 29 days ago stays, one made exactly 30 days ago is already out. A date that
  // cannot be parsed gives NaN, which fails the comparison and drops the row.
  const shown = rows.filter(
    ({ undone_at, created_at }) => !undone_at && Date.parse(created_at) > Date.now() - month,
  )
  const columns: Column<Merged>[] = [
    { id: 'title', header: 'Stayed', minWidth: 140, cell: (m) => m.title, sort: (m) => m.title },
    { id: 'former', header: 'Went into it', minWidth: 140, cell: formerOf, sort: formerOf },
    { id: 'kind', header: 'Kind', width: 96, spare: 1, cell: ({ kind }) => kinds[kind] },
    {
      id: 'merged',
      header: 'Merged',
      width: 112,
      cell: (m) => writeDay(dayIn(zone, m.created_at)),
      // Sorts by the full time, as the written day would not tell apart two merges of the same
      // day.
      sort: (m) => m.created_at,
    },
  ]
  return (
    <SettingsSection
      title="Merged Records"
      description="A merge can be taken back for 30 days. What was changed since stays."
    >
      <DataTable
        label="Merged records"
        className="max-h-96"
        columns={columns}
        rows={shown}
        rowId={({ id }) => id}
        defaultSort={{ column: 'merged', direction: 'desc' }}
        rowCommands={({ id }) =>
          canEdit
            ? [
                {
                  id: 'merges.undo',
                  label: 'Take back',
                  icon: RotateCcw,
                  run: () => undoMerge(id),
                },
              ]
            : []
        }
        empty={
          <SettingsEmptyState
            icon={Merge}
            title="No merged records"
            description="What somebody merges can be taken apart here."
          />
        }
      />
    </SettingsSection>
  )
}
