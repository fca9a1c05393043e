import { Users } from 'lucide-react'
import { useMemo, useState } from 'react'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { RowSelection } from '#core/ui/useRowSelection.ts'
import { readNumber } from '#lib/tables/numberText.ts'
import { plural } from '#lib/text.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import type { Shareholder } from '../../records/shareholders.ts'
import { holderTypeOptions } from '../../stakeholders/holderOptions.ts'
import { CorrectRecordDialog, type EntityField } from '../CorrectRecordDialog.tsx'
import { DefaultClassBanner } from './DefaultClassBanner.tsx'
import type { RosterClass } from './newClasses.ts'
import {
  asUpdateOf,
  diffRowWithShareholder,
  foreignIn,
  type RosterPreviewRow,
  type validatePreviewRow,
} from './previewRows.ts'

export type RowCheck = ReturnType<typeof validatePreviewRow>

const fields: EntityField[] = [
  { key: 'name', label: 'Name', kind: 'text', required: true },
  { key: 'email', label: 'E-mail', kind: 'text' },
  { key: 'type', label: 'Type', kind: 'choice', options: holderTypeOptions },
  { key: 'shares', label: 'Shares', kind: 'text' },
  { key: 'invested', label: 'Invested', kind: 'text' },
]

const filters = {
  all: () => true,
  check: (row: RosterPreviewRow, check?: RowCheck) =>
    Boolean(row.maybeId || check?.errors.length || check?.warnings.length),
  new: (row: RosterPreviewRow) => row.rowAction === 'create' && !row.maybeId,
  updates: (row: RosterPreviewRow) => row.rowAction === 'update',
}
type Filter = keyof typeof filters

interface RosterPreviewProps {
  rows: readonly RosterPreviewRow[]
  checks: ReadonlyMap<string, RowCheck>
  selection: RowSelection
  shareholders: readonly Shareholder[]
  shareClasses: readonly RosterClass[]
  defaultClassId: string
  /** Why the last attempt left a row unwritten. */
  failures: ReadonlyMap<string, string>
  onChange: (rows: readonly RosterPreviewRow[]) => void
}

/** What will become of each row, with everything about it still to be changed. */
export function RosterPreview({
  rows,
  checks,
  selection,
  shareholders,
  shareClasses,
  defaultClassId,
  failures,
  onChange,
}: RosterPreviewProps) {
  const { format } = useEquity()
  const [filter, setFilter] = useState<Filter>('all')
  const [corrected, setCorrected] = useState<RosterPreviewRow>()
  const holders = useMemo(
    () => new Map(shareholders.map((holder) => [holder.id, holder])),
    [shareholders],
  )
  const visible = rows.filter((row) => filters[filter](row, checks.get(row.id)))
  const unsure = rows.filter(({ id, maybeId }) => maybeId && selection.selected.has(id))

  const hasKnown = rows.some(({ maybeId, matchedId }) => maybeId ?? matchedId)

  const columns = useMemo((): Column<RosterPreviewRow>[] => {
    const figure = (text: string) => {
      const value = readNumber(text, '.')
      return typeof value === 'number' && !foreignIn(text) ? format.formatNumber(value) : text
    }
    const classOptions = shareClasses.map(({ id, name }) => ({ value: id, label: name }))
    const act = (row: RosterPreviewRow, action: string) => {
      const holder = holders.get(row.maybeId ?? row.matchedId ?? '')
      if (action === 'update' && holder) return onChange([asUpdateOf(row, holder)])
      // The holder stays known, so that the answer can be changed again.
      const matchedId = holder?.id ?? null
      const rowAction = action === 'skip' ? 'skip' : 'create'
      onChange([{ ...row, rowAction, matchedId, maybeId: undefined }])
    }
    return [
      {
        id: 'name',
        header: 'Name',
        width: 170,
        sort: ({ name }) => name,
        cell: ({ name }) => name,
      },
      {
        id: 'action',
        header: 'Import',
        width: hasKnown ? 150 : 95,
        sort: ({ rowAction, maybeId }) => (maybeId ? '' : rowAction),
        cell: (row) => {
          const holder = holders.get(row.maybeId ?? row.matchedId ?? '')
          if (!holder) return <StatusBadge tone="primary">New</StatusBadge>
          return (
            <Select
              size="sm"
              aria-label={`What to do with ${row.name}`}
              placeholder={`Is this ${holder.name}?`}
              options={[
                { value: 'update', label: 'Update', detail: holder.name },
                { value: 'create', label: 'Add as another' },
                { value: 'skip', label: 'Skip' },
              ]}
              value={row.maybeId ? null : row.rowAction}
              onValueChange={(action) => act(row, action)}
            />
          )
        },
      },
      {
        id: 'shares',
        header: 'Shares',
        align: 'right',
        width: 105,
        sort: ({ shares }) => readNumber(shares, '.') ?? null,
        cell: ({ shares }) => figure(shares),
      },
      {
        id: 'invested',
        header: 'Invested',
        align: 'right',
        width: 105,
        sort: ({ invested }) => readNumber(invested, '.') ?? null,
        cell: ({ invested }) => figure(invested),
      },
      {
        id: 'type',
        header: 'Type',
        width: 115,
        sort: ({ type }) => type,
        cell: (row) => (
          <Select
            size="sm"
            aria-label={`Type of ${row.name}`}
            options={holderTypeOptions}
            value={row.type as string}
            onValueChange={(type) =>
              onChange([{ ...row, type: type as RosterPreviewRow['type'], type_auto: false }])
            }
          />
        ),
      },
      {
        id: 'shareClass',
        header: 'Share class',
        width: 140,
        sort: (row) => row.share_class_id,
        cell: (row) => (
          <Select
            size="sm"
            aria-label={`Share class of ${row.name}`}
            options={classOptions}
            placeholder="None"
            value={row.share_class_id || null}
            onValueChange={(id) =>
              onChange([{ ...row, share_class_id: id, share_class_auto: false }])
            }
          />
        ),
      },
      {
        id: 'check',
        header: 'Check',
        sort: ({ id }) => -(checks.get(id)?.errors.length ?? 0),
        cell: (row) => {
          const { errors = [], warnings = [] } = checks.get(row.id) ?? {}
          const failure = failures.get(row.id)
          const holder = row.rowAction === 'update' ? holders.get(row.matchedId ?? '') : undefined
          const changes = diffRowWithShareholder(row, holder, shareClasses).map(
            ({ label, before, after }) => `${label}: ${before} → ${after}`,
          )
          const [tone, texts] = failure
            ? (['destructive', [failure]] as const)
            : errors.length > 0
              ? (['destructive', errors] as const)
              : warnings.length > 0
                ? (['warning', warnings] as const)
                : (['neutral', holder && changes.length === 0 ? ['No change'] : changes] as const)
          if (texts.length === 0) return null
          return (
            <span title={texts.join('\n')}>
              <StatusBadge tone={tone} className="max-w-full">
                <span className="truncate">{texts.join(', ')}</span>
              </StatusBadge>
            </span>
          )
        },
      },
      { id: 'email', header: 'E-mail', width: 200, hidden: true, cell: ({ email }) => email },
    ]
  }, [holders, hasKnown, shareClasses, checks, failures, format, onChange])

  const answerAll = (action: 'update' | 'create') =>
    onChange(
      unsure.map((row) => {
        const holder = holders.get(row.maybeId ?? '')
        return action === 'update' && holder
          ? asUpdateOf(row, holder)
          : { ...row, matchedId: holder?.id ?? null, maybeId: undefined }
      }),
    )
  const count = (name: Filter) =>
    rows.filter((row) => filters[name](row, checks.get(row.id))).length
  const option = (value: Filter, label: string) => ({
    value,
    label: `${label} ${writeFigure(count(value))}`,
  })

  return (
    <>
      <SegmentedControl
        label="Show"
        value={filter}
        onValueChange={setFilter}
        options={[
          option('all', 'All'),
          option('check', 'To check'),
          option('new', 'New'),
          option('updates', 'Updates'),
        ]}
      />
      {unsure.length > 0 && (
        <Notice
          tone="warning"
          title={`${plural(unsure.length, 'row')} may be stakeholders whom you have`}
          actions={
            <>
              <Button size="sm" variant="outline" onClick={() => answerAll('update')}>
                Update them
              </Button>
              <Button size="sm" variant="outline" onClick={() => answerAll('create')}>
                Add as new
              </Button>
            </>
          }
        >
          Answer in the list, or for all of them at once.
        </Notice>
      )}
      <DefaultClassBanner
        rows={visible.map((row) => ({ ...row, selected: selection.selected.has(row.id) }))}
        isFiltered={filter !== 'all'}
        defaultClassId={defaultClassId}
        shareClasses={shareClasses}
        onReassign={(counted, id) =>
          onChange(counted.map((row) => ({ ...row, share_class_id: id, share_class_auto: false })))
        }
      />
      <DataTable
        label="Stakeholders to import"
        columns={columns}
        rows={visible}
        rowId={({ id }) => id}
        selection={selection}
        onOpen={setCorrected}
        fill
        empty={<EmptyState icon={Users} title="No such rows" />}
      />
      {corrected && (
        <CorrectRecordDialog
          fields={fields}
          values={{ ...corrected }}
          assumed={[]}
          onSave={(values) => {
            const texts = Object.entries(values).map(([key, value]) => [key, value ?? ''])
            onChange([{ ...corrected, ...Object.fromEntries(texts) }])
          }}
          onClose={() => setCorrected(undefined)}
        />
      )}
    </>
  )
}
