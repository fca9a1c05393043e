import { useEffect, useMemo, useState } from 'react'
import { toBackendError } from '#core/data/errors.ts'
import { ConventionChoice } from '#core/tables/ConventionChoice.tsx'
import { ProblemList } from '#core/tables/ProblemList.tsx'
import { SheetChoice } from '#core/tables/SheetChoice.tsx'
import { TableFileDrop } from '#core/tables/TableFileDrop.tsx'
import { useTableFile } from '#core/tables/useTableImport.ts'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input } from '#core/ui/Input.tsx'
import { counted, writeFigure } from '#core/ui/notation.ts'
import { Progress } from '#core/ui/Progress.tsx'
import { RadioGroup } from '#core/ui/RadioGroup.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { toast } from '#core/ui/toast.tsx'
import { type Cell, textOf } from '#lib/tables/cells.ts'
import type { Conventions } from '#lib/tables/conventions.ts'
import { findHeaderRow } from '#lib/tables/fields.ts'
import type { SheetDialogProps } from '../workbook/sheetParts.ts'
import { useSheet } from '../workbook/useSheet.ts'
import { workbookTabs } from '../workbook/workbooks.ts'
import { ImportColumns } from './ImportColumns.tsx'
import {
  columnCells,
  describeColumn,
  type ImportColumn,
  type ImportReading,
  importChange,
  isUntouched,
  matchImport,
  openImportReading,
  type ReadImport,
} from './planImport.ts'
import { useSheetExportImport } from './useSheetExportImport.ts'

/** Rows that are read at a time, so that the window answers in between. */
const atOnce = 2000

/** Everything that the file holds for the chosen columns; nothing while it is being read. */
function useReading(how: ImportReading | undefined): ReadImport | undefined {
  const [read, setRead] = useState<{ how: ImportReading; result: ReadImport }>()
  useEffect(() => {
    if (!how) return
    const result = openImportReading(how)
    let next = 0
    const readPart = (from: number) => {
      const to = Math.min(from + atOnce, how.rows.length)
      for (let place = from; place < to; place += 1) result.readRow(how.rows[place]!, place + 1)
      if (to < how.rows.length) next = window.setTimeout(readPart, 0, to)
      else setRead({ how, result })
    }
    next = window.setTimeout(readPart, 0, how.headerRow + 1)
    return () => clearTimeout(next)
  }, [how])
  return read?.how === how ? read?.result : undefined
}

const noRows: Cell[][] = []

/** Brings a file into the open tab: its columns are paired and typed, then all of it is stored or nothing. */
export default function ImportDialog({ onClose }: SheetDialogProps) {
  const { data, tab } = useSheet()
  const { properties } = data
  const { handleImport } = useSheetExportImport()
  const file = useTableFile()
  const [size, setSize] = useState(0)
  const [sheet, setSheet] = useState(0)
  const [columns, setColumns] = useState<readonly ImportColumn[]>([])
  const [chosen, setChosen] = useState<Partial<Conventions>>({})
  const [name, setName] = useState('')
  const [flaws, setFlaws] = useState<'empty' | 'out'>('empty')
  const [isStoring, setStoring] = useState(false)
  // What was there when the dialog opened: the import itself changes it.
  const [isFirst] = useState(() => isUntouched(properties, data.rows))
  const { table } = file

  const rows = table?.sheets[sheet]?.rows ?? noRows
  const headerRow = useMemo(() => findHeaderRow(rows, []), [rows])
  const conventions = useMemo(
    (): Conventions => ({
      decimal: chosen.decimal ?? table?.conventions.decimal ?? '.',
      dayOrder: chosen.dayOrder ?? table?.conventions.dayOrder ?? 'month-first',
    }),
    [chosen, table],
  )

  const plan = (from: Cell[][], how: Conventions) => {
    const top = findHeaderRow(from, [])
    const width = from.slice(top, top + 200).reduce((most, row) => Math.max(most, row.length), 0)
    const headers = Array.from({ length: width }, (_, place) => textOf(from[top]?.[place]))
    const targets = isFirst ? headers.map(() => 'new') : matchImport(headers, properties)
    setColumns(
      headers.map((header, place) => ({
        header,
        target: targets[place] ?? null,
        ...describeColumn(columnCells(from, top, place), header, how),
      })),
    )
  }
  const open = async (given: File) => {
    setSize(given.size)
    const opened = await file.open(given)
    if (!opened) return
    // The first sheet may be a cover.
    const filled = Math.max(
      opened.sheets.findIndex((each) => each.rows.length > 1),
      0,
    )
    setSheet(filled)
    setChosen({})
    setName(given.name.replace(/\.\w+$/, ''))
    plan(opened.sheets[filled]?.rows ?? noRows, opened.conventions)
  }

  const [fixed] = useState(properties)
  const how = useMemo(
    () =>
      columns.some(({ target }) => target !== null)
        ? { rows, headerRow, columns, properties: fixed, conventions }
        : undefined,
    [rows, headerRow, columns, fixed, conventions],
  )
  const read = useReading(how)
  const count = read ? read.cells.length - (flaws === 'out' ? read.flawed.size : 0) : 0
  const stored = data.storedRows

  const submit = async () => {
    if (!read || !table) return
    setStoring(true)
    try {
      await handleImport(importChange(read, data, flaws === 'out'), count, table.name)
      onClose()
      // The rows are in: a name that can't be stored must not invite a second import.
      if (isFirst && name.trim() && name !== tab.tab_name) {
        await workbookTabs.update({ id: tab.id, tab_name: name.trim() }).catch((error) => {
          toBackendError(error).isShown = true
          toast.warning('The rows are there, but the tab could not be renamed')
        })
      }
    } finally {
      setStoring(false)
    }
  }

  return (
    <Dialog open onOpenChange={onClose} title="Import a file" size="lg">
      <Form onSubmit={submit}>
        <DialogBody data-dirty={table && !isStoring ? '' : undefined}>
          {!table ? (
            <TableFileDrop
              reading={file.reading}
              failure={file.failure}
              onFile={open}
              onCancel={file.close}
              title="Drag and drop a file"
              overTitle="Drop file here"
              hint="CSV, TSV, Excel (.xlsx, .xls) supported"
            />
          ) : isStoring ? (
            <Progress
              label={`Importing ${table.name}`}
              value={stored || null}
              max={count}
              valueText={`${writeFigure(stored)} of ${counted(count, 'row')}`}
              className="py-8"
            />
          ) : (
            <>
              <p className="text-muted-foreground">
                <span className="font-medium text-foreground">{table.name}</span>{' '}
                {(size / 1024).toFixed(1)} KB •{' '}
                {writeFigure(Math.max(rows.length - headerRow - 1, 0))} rows • {columns.length}{' '}
                columns
              </p>
              <SheetChoice
                label="Select Sheet"
                sheets={table.sheets}
                value={sheet}
                onValueChange={(next) => {
                  setSheet(next)
                  plan(table.sheets[next]?.rows ?? noRows, conventions)
                }}
              />
              {isFirst && (
                <Field label="Sheet Name">
                  <Input
                    placeholder="Enter a name for this sheet"
                    value={name}
                    onValueChange={setName}
                  />
                </Field>
              )}
              <p className="text-muted-foreground">File ready for import</p>
              <ImportColumns
                columns={columns}
                properties={isFirst ? [] : properties}
                sampleOf={(place) =>
                  rows
                    .slice(headerRow + 1, headerRow + 200)
                    .map((row) => textOf(row[place]))
                    .find(Boolean)
                }
                onChange={(place, change) =>
                  setColumns(
                    columns.map((column, n) => (n === place ? { ...column, ...change } : column)),
                  )
                }
              />
              <ConventionChoice
                settled={table.conventions}
                value={conventions}
                onValueChange={(change) => setChosen({ ...chosen, ...change })}
              />
              {read && read.problems.length > 0 && (
                <>
                  <ProblemList
                    title={`${counted(read.problems.length, 'cell')} can't be read`}
                    description="Another type for the column may help: text takes everything."
                    problems={read.problems}
                  />
                  <RadioGroup
                    aria-label="What can't be read"
                    value={flaws}
                    onValueChange={setFlaws}
                    options={[
                      { value: 'empty', label: 'Leave these cells empty' },
                      {
                        value: 'out',
                        label: `Leave out their ${counted(read.flawed.size, 'row')}`,
                      },
                    ]}
                  />
                </>
              )}
            </>
          )}
        </DialogBody>
        <DialogFooter>
          {table && !isStoring && (
            <Button variant="ghost" className="mr-auto" onClick={file.close}>
              Another file
            </Button>
          )}
          <DialogClose>{isStoring ? 'Go on in the background' : 'Cancel'}</DialogClose>
          {table && (
            <Button type="submit" disabled={count === 0}>
              {how && !read ? <Spinner /> : null} Import {counted(count, 'row')}
            </Button>
          )}
        </DialogFooter>
      </Form>
    </Dialog>
  )
}
