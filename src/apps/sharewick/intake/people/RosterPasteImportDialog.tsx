import { Users } from 'lucide-react'
import { useDeferredValue, useEffect, useMemo, useState } from 'react'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Progress } from '#core/ui/Progress.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { useRowSelection } from '#core/ui/useRowSelection.ts'
import { holderType } from '#lib/equity/holders.ts'
import { plural } from '#lib/text.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { useShareClasses } from '../../records/shareClasses.ts'
import { type Shareholder, useShareholders } from '../../records/shareholders.ts'
import { shareClassOptions } from '../../stakeholders/holderOptions.ts'
import { recordedHoldingFinder, type Sameness } from '../sameHolding.ts'
import { commitPasteRows, type ImportReport, inferType } from './commitPasteRows.ts'
import { ImportErrorReport } from './ImportErrorReport.tsx'
import { formatImportSummary, type PasteImportRow, parseRosterPaste } from './rosterPaste.ts'
import { paced } from './writeHolders.ts'

interface ListedRow extends PasteImportRow {
  id: string
  found: Sameness<Shareholder>
  wasArchived: boolean
}

/** Adds a pasted list of holders, and merges those whom the company has. */
export function RosterPasteImportDialog({ onClose }: { onClose: () => void }) {
  const { companyId, format } = useEquity()
  const { shareholders } = useShareholders(companyId)
  const { shareClasses } = useShareClasses(companyId)
  const [text, setText] = useState('')
  const [shareClassId, setShareClassId] = useState('')
  const [answers, setAnswers] = useState<ReadonlyMap<string, 'same' | 'new'>>(new Map())
  const [progress, setProgress] = useState(0)
  const [report, setReport] = useState<ImportReport>()
  const [busy, run] = useBusy()
  const selection = useRowSelection()

  const settled = useDeferredValue(text)
  const { rows, errors } = useMemo(() => parseRosterPaste(settled), [settled])
  const find = useMemo(() => recordedHoldingFinder(shareholders), [shareholders])
  const listed = useMemo(
    () =>
      rows.map((row, i): ListedRow => {
        const found = find(row, row.shares ?? 0)
        const wasArchived = found.is !== 'new' && Boolean(found.holding.archived_at)
        return { ...row, id: String(i), found: wasArchived ? { is: 'new' } : found, wasArchived }
      }),
    [rows, find],
  )
  const { select } = selection
  // As text: what others change in the list of holders takes nobody's choices.
  const archived = listed
    .filter(({ wasArchived }) => wasArchived)
    .map(({ id }) => id)
    .join()
  // A row whose figures can't be read would arrive without them, and a total or somebody who left would count
  // twice: these take a choice of their own.
  useEffect(() => {
    const asked: (string | undefined)[] = ['name', 'shares', 'invested_amount']
    const unread = new Set(
      errors.filter(({ field }) => asked.includes(field)).map(({ line }) => line),
    )
    const left = new Set(archived.split(','))
    select(
      rows.flatMap(({ line }, i) => (unread.has(line) || left.has(String(i)) ? [] : [String(i)])),
    )
  }, [rows, errors, archived, select])

  const isOpen = ({ id, found }: ListedRow) => found.is === 'unsure' && !answers.has(id)
  const holderOf = ({ id, found }: ListedRow) =>
    found.is === 'new' || answers.get(id) === 'new' ? undefined : found.holding

  const columns: Column<ListedRow>[] = [
    { id: 'name', header: 'Name', width: 180, cell: ({ name }) => name },
    {
      id: 'import',
      header: 'Import',
      width: 190,
      cell: (row) => {
        if (row.wasArchived) return <StatusBadge tone="neutral">Archived before</StatusBadge>
        if (row.found.is === 'new') return <StatusBadge tone="primary">New</StatusBadge>
        const { name } = row.found.holding
        return (
          <Select
            size="sm"
            aria-label={`What to do with ${row.name}`}
            placeholder={`Is this ${name}?`}
            options={[
              { value: 'same', label: 'Merge', detail: name },
              { value: 'new', label: 'Add as another' },
            ]}
            value={answers.get(row.id) ?? (row.found.is === 'same' ? 'same' : null)}
            onValueChange={(answer) => setAnswers(new Map(answers).set(row.id, answer))}
          />
        )
      },
    },
    {
      id: 'type',
      header: 'Type',
      width: 100,
      cell: (row) => holderType(row.type ?? holderOf(row)?.type ?? inferType(row))?.label,
    },
    {
      id: 'shares',
      header: 'Shares',
      align: 'right',
      cell: ({ shares }) => shares !== null && format.formatNumber(shares),
    },
    {
      id: 'invested',
      header: 'Invested',
      align: 'right',
      cell: ({ invested_amount: invested }) => invested !== null && format.formatNumber(invested),
    },
    { id: 'email', header: 'E-mail', width: 180, cell: ({ email }) => email },
  ]

  const chosen = listed.filter(({ id }) => selection.selected.has(id))
  const commit = () => {
    if (chosen.length === 0) return toast.error('Select at least one row with a name.')
    const open = chosen.filter(isOpen).length
    if (open > 0) return toast.error(`Say for ${plural(open, 'row')} whether you have them first.`)
    run(async () => {
      setProgress(0)
      setReport(
        await commitPasteRows({
          companyId,
          rows: chosen.map((row) => ({ ...row, holder: holderOf(row) })),
          shareClassId: shareClassId || null,
          onProgress: paced(setProgress),
        }),
      )
    })
  }

  return (
    <Dialog
      open
      onOpenChange={() => !busy && onClose()}
      title="Paste stakeholders"
      description="Known people are merged by e-mail and name; everyone else is added."
      size="lg"
    >
      <DialogBody data-dirty={text && !report ? '' : undefined}>
        {report ? (
          <>
            <Notice
              tone={report.failed > 0 ? 'warning' : 'success'}
              title={formatImportSummary(report)}
            >
              {`${plural(report.selected, 'row')} selected`}
            </Notice>
            <ImportErrorReport
              title={`${plural(report.issues.length, 'row')} not imported`}
              tone="destructive"
              issues={report.issues}
            />
          </>
        ) : (
          <>
            <Field
              label="List"
              help="Name, e-mail, type, shares, invested, notes: in this order, or with a header line."
            >
              <Textarea
                value={text}
                className="font-mono text-xs"
                placeholder={
                  'Name, Email, Type, Shares\nAda Lind, ada@example.com, founder, 4000000'
                }
                onChange={(event) => {
                  setText(event.target.value)
                  setAnswers(new Map())
                }}
              />
            </Field>
            {text.trim() && (
              <>
                <ImportErrorReport
                  title={`${plural(errors.length, 'remark')} on this list`}
                  description="Totals, and rows whose figures can't be read, are left out unless you select them."
                  issues={errors}
                  className="shrink-0"
                />
                <Field label="Share class of new stakeholders">
                  <Select
                    options={shareClassOptions(shareClasses)}
                    value={shareClassId}
                    onValueChange={setShareClassId}
                  />
                </Field>
                <DataTable
                  label="Pasted stakeholders"
                  columns={columns}
                  rows={listed}
                  rowId={({ id }) => id}
                  selection={selection}
                  fill
                  empty={<EmptyState icon={Users} title="Nobody in this text has a name" />}
                />
              </>
            )}
          </>
        )}
      </DialogBody>
      <DialogFooter>
        {busy && (
          <Progress
            label="Importing"
            value={progress}
            max={chosen.length || 1}
            valueText={`${progress} written`}
            className="mr-auto w-72"
          />
        )}
        <DialogClose disabled={busy}>{report ? 'Close' : 'Cancel'}</DialogClose>
        {!report && (
          <Button busy={busy} disabled={!text.trim()} onClick={commit}>
            {`Import ${plural(chosen.length, 'row')}`}
          </Button>
        )}
      </DialogFooter>
    </Dialog>
  )
}
