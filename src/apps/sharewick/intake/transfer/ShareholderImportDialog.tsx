import { useCallback, useState } from 'react'
import { TableImportDialog } from '#core/tables/TableImportDialog.tsx'
import { StatusBadge } from '#core/ui/Badge.tsx'
import type { Column } from '#core/ui/DataTable.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { plural } from '#lib/text.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import type { ShareClass } from '../../records/shareClasses.ts'
import type { Shareholder } from '../../records/shareholders.ts'
import { holderTypeOptions } from '../../stakeholders/holderOptions.ts'
import type { StakeholderType } from '../stakeholderTypes.ts'
import {
  fieldsIn,
  findKnownHolders,
  importShareholderRows,
  type RowChoice,
  type RowChoices,
  type ShareholderRecord,
  typeOfRow,
} from './importShareholders.ts'

const decisions = [
  { value: 'new', label: 'Add as another' },
  { value: 'same', label: 'Is the same, skip' },
] as const

interface ShareholderImportDialogProps {
  shareholders: readonly Shareholder[]
  shareClasses: readonly ShareClass[]
  onClose: () => void
}

/** Adds the shareholders of a file to the company: all that are new, or none. */
export function ShareholderImportDialog({
  shareholders,
  shareClasses,
  onClose,
}: ShareholderImportDialogProps) {
  const { companyId, settings } = useEquity()
  const [choices, setChoices] = useState<RowChoices>(new Map())

  const columns = useCallback(
    (records: readonly ShareholderRecord[]): Column<ShareholderRecord>[] => {
      const known = findKnownHolders(records, shareholders, shareClasses)
      const choose = (row: number, choice: RowChoice) =>
        setChoices((before) => new Map(before).set(row, { ...before.get(row), ...choice }))
      return [
        {
          id: 'fate',
          header: 'Import',
          width: 190,
          sort: ({ row }) => ['unsure', 'new', 'same'].indexOf(known.get(row)?.is ?? 'new'),
          cell: ({ row }) => {
            const found = known.get(row)
            if (found?.is !== 'unsure') {
              return (
                <StatusBadge tone={found?.is === 'same' ? 'neutral' : 'primary'}>
                  {found?.is === 'same' ? 'Skipped: already there' : 'New'}
                </StatusBadge>
              )
            }
            const question = `Is this ${found.holding.name}?`
            return (
              <Select
                size="sm"
                aria-label={question}
                placeholder={question}
                options={[...decisions]}
                value={choices.get(row)?.is ?? null}
                onValueChange={(is) => choose(row, { is })}
              />
            )
          },
        },
        {
          id: 'becomes',
          header: 'Becomes',
          width: 130,
          cell: (record) => (
            <Select
              size="sm"
              aria-label={`Type of ${record.values.name}`}
              options={holderTypeOptions}
              value={typeOfRow(record, choices)}
              onValueChange={(type) => choose(record.row, { type: type as StakeholderType })}
            />
          ),
        },
      ]
    },
    [shareholders, shareClasses, choices],
  )

  const plan = (records: readonly ShareholderRecord[]) => {
    const known = findKnownHolders(records, shareholders, shareClasses)
    const fates = records.map(({ row }) => choices.get(row)?.is ?? known.get(row)?.is)
    const count = (is: string) => fates.filter((fate) => fate === is).length
    const open = count('unsure')
    const nameless = records.filter(({ values }) => !values.name).length
    return (
      <Notice tone={open > 0 ? 'warning' : 'info'}>
        {`${writeFigure(count('new'))} will be added, ${writeFigure(count('same'))} skipped.`}
        {open > 0 &&
          ` ${plural(open, 'row')} may be people whom the company has: decide in the column “Import”.`}
        {nameless > 0 && ` ${plural(nameless, 'row')} without a name will be called “Unknown”.`}
      </Notice>
    )
  }

  return (
    <TableImportDialog
      title="Import shareholders"
      noun="row"
      fields={fieldsIn(settings.currency)}
      columns={columns}
      plan={plan}
      onImport={(records) =>
        importShareholderRows(
          companyId,
          records,
          findKnownHolders(records, shareholders, shareClasses),
          choices,
        )
      }
      onClose={onClose}
    />
  )
}
