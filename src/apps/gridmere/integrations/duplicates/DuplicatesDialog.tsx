import { CopyCheck } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { counted, writeFigure } from '#core/ui/notation.ts'
import { Progress } from '#core/ui/Progress.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { type Cells, cellOf, rowPlaces } from '#lib/databases/model.ts'
import { cellText } from '#lib/databases/propertyTypes.ts'
import { sum } from '#lib/number.ts'
import type { SheetDialogProps } from '../../workbook/sheetParts.ts'
import { useSheet } from '../../workbook/useSheet.ts'
import type { DuplicateReport, DuplicateRequest, FoundGroup } from './duplicates.worker.ts'
import { type MergeStrategy, mergeDuplicateRows } from './findDuplicates.ts'

/** More than anyone goes through one by one; merging takes all of them. */
const shown = 100

const strategies = [
  { value: 'first', label: 'the first row' },
  { value: 'last', label: 'the last row' },
  { value: 'mostComplete', label: 'the fullest row' },
] satisfies { value: MergeStrategy; label: string }[]

/** Finds rows that say the same, and makes one of them. */
export default function DuplicatesDialog({ onClose }: SheetDialogProps) {
  const { data, canEdit, grid } = useSheet()
  const { properties, rows, linked } = data
  const title = properties.find(({ is_title }) => is_title) ?? properties[0]
  const [chosen, setChosen] = useState<string[]>(title ? [title.id] : [])
  const [matchType, setMatchType] = useState<'exact' | 'fuzzy'>('exact')
  const [threshold, setThreshold] = useState('0.85')
  const [caseSensitive, setCaseSensitive] = useState(false)
  const [ignoreWhitespace, setIgnoreWhitespace] = useState(true)
  const [strategy, setStrategy] = useState<MergeStrategy>('first')
  const [share, setShare] = useState<number>()
  const [groups, setGroups] = useState<FoundGroup[]>()
  const worker = useRef<Worker>(undefined)

  const stop = () => {
    worker.current?.terminate()
    setShare(undefined)
  }
  useEffect(() => () => worker.current?.terminate(), [])

  const find = () => {
    stop()
    const columns = properties.filter(({ id }) => chosen.includes(id))
    const asked = rows.flatMap((row) => {
      const cells = columns.map(
        (column) => [column.id, cellText(column, cellOf(row, column.id), linked)] as const,
      )
      // Rows without any of these values have nothing in common.
      return cells.some(([, text]) => text) ? { id: row.id, data: Object.fromEntries(cells) } : []
    })
    const fuzzyThreshold = matchType === 'exact' ? 1 : Number(threshold)
    const config = {
      propertyIds: chosen,
      matchType,
      caseSensitive,
      ignoreWhitespace,
      fuzzyThreshold,
    }
    const own = new Worker(new URL('./duplicates.worker.ts', import.meta.url), { type: 'module' })
    worker.current = own
    setGroups(undefined)
    setShare(0)
    own.addEventListener('message', ({ data: report }: MessageEvent<DuplicateReport>) => {
      if ('share' in report) return setShare(report.share)
      setGroups(report.groups)
      stop()
    })
    own.addEventListener('error', () => {
      stop()
      toast.error('The search for duplicates failed')
    })
    own.postMessage({ rows: asked, config } satisfies DuplicateRequest)
  }

  /** All of it is one change, and one step to undo. */
  const merge = async (list: readonly FoundGroup[]) => {
    const places = rowPlaces(rows)
    const stored = properties.filter(({ type }) => type !== 'formula' && type !== 'rollup')
    const cells = new Map<string, Cells>()
    const removed: string[] = []
    for (const { rowIds } of list) {
      const same = rowIds.flatMap((id) => rows[places.get(id) ?? -1] ?? [])
      const [kept, ...others] = same
      if (!kept || !others.length) continue
      cells.set(kept.id, mergeDuplicateRows(same, stored, strategy))
      removed.push(...others.map(({ id }) => id))
    }
    const change = { cells, ...data.removal(removed) }
    await data.commit(change, 'rows', `Merge ${counted(removed.length, 'duplicate')}`)
    const merged = new Set(list)
    setGroups((held) => held?.filter((group) => !merged.has(group)))
    toast.success(`${counted(removed.length, 'duplicate')} merged`)
  }
  const mergeAll = async (list: readonly FoundGroup[]) => {
    const gone = sum(list.map(({ rowIds }) => rowIds.length - 1))
    const isSure = await confirm({
      title: `Merge ${counted(list.length, 'group')}?`,
      description: `One row of each group stays, and ${counted(gone, 'row')} will be deleted.`,
      confirmLabel: `Delete ${counted(gone, 'row')}`,
      destructive: true,
    })
    if (isSure) await merge(list)
  }

  const count = groups?.reduce((sum, { rowIds }) => sum + rowIds.length - 1, 0) ?? 0
  const places = rowPlaces(rows)
  // What names a row, then what it was compared by.
  const telling = [...new Set([title, ...properties.filter(({ id }) => chosen.includes(id))])]
  const told = [...new Set([...telling, ...properties])].filter((column) => column !== undefined)
  const textOf = (rowId: string) => {
    const row = rows[places.get(rowId) ?? -1]
    const texts = told.map((column) => row && cellText(column, cellOf(row, column.id), linked))
    return texts.filter(Boolean).slice(0, 6).join(' · ') || 'Empty row'
  }

  return (
    <Dialog open isLive onOpenChange={onClose} title="Find duplicates" size="lg">
      <DialogBody>
        <div>
          <p className="mb-1.5 font-medium">Rows are the same when these agree</p>
          {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would need a legend of its own. */}
          <div
            role="group"
            aria-label="Columns to compare"
            className="flex flex-wrap gap-x-4 gap-y-2"
          >
            {properties.map(({ id, name }) => (
              <Checkbox
                key={id}
                label={name}
                checked={chosen.includes(id)}
                onCheckedChange={(on) =>
                  setChosen(on ? [...chosen, id] : chosen.filter((each) => each !== id))
                }
              />
            ))}
          </div>
        </div>
        <div className="flex flex-wrap items-center gap-4">
          <SegmentedControl
            label="How closely"
            value={matchType}
            onValueChange={setMatchType}
            options={[
              { value: 'exact', label: 'Exactly' },
              { value: 'fuzzy', label: 'Nearly' },
            ]}
          />
          {matchType === 'fuzzy' && (
            <Select
              aria-label="How alike"
              className="w-40"
              value={threshold}
              onValueChange={setThreshold}
              options={['0.95', '0.9', '0.85', '0.8', '0.7'].map((value) => ({
                value,
                label: `${Math.round(Number(value) * 100)}% alike`,
              }))}
            />
          )}
          <Checkbox
            label="Capitals count"
            checked={caseSensitive}
            onCheckedChange={setCaseSensitive}
          />
          <Checkbox
            label="Blanks count"
            checked={!ignoreWhitespace}
            onCheckedChange={(on) => setIgnoreWhitespace(!on)}
          />
        </div>
        {share !== undefined && (
          <div className="flex items-end gap-4">
            <Progress
              label={`Comparing ${counted(rows.length, 'row')}`}
              value={share * 100}
              className="flex-1"
            />
            <Button variant="outline" size="sm" onClick={stop}>
              Stop
            </Button>
          </div>
        )}
        {groups?.length === 0 && (
          <EmptyHint icon={CopyCheck} title="No duplicates" hint="Every row is there once." />
        )}
        {groups && groups.length > 0 && (
          <>
            <div className="flex items-center gap-3">
              <p className="flex-1 font-medium">
                {counted(count, 'duplicate')} in {counted(groups.length, 'group')}
              </p>
              {canEdit && (
                <Field label="Values come from" layout="row">
                  <Select
                    className="w-40"
                    value={strategy}
                    onValueChange={setStrategy}
                    options={strategies}
                  />
                </Field>
              )}
            </div>
            <ul className="divide-y rounded-lg border">
              {groups.slice(0, shown).map((group) => (
                <li key={group.id} className="flex items-start gap-3 px-3 py-2">
                  <ol className="min-w-0 flex-1">
                    {group.rowIds.slice(0, 5).map((id) => (
                      <li key={id} className="flex min-w-0 gap-2">
                        <button
                          type="button"
                          aria-label={`Go to row ${(places.get(id) ?? 0) + 1}`}
                          className="w-14 shrink-0 rounded-sm text-left text-muted-foreground tabular-nums hover:text-foreground"
                          onClick={() => {
                            onClose()
                            grid.current?.goTo(id, chosen[0] ?? '')
                          }}
                        >
                          {(places.get(id) ?? 0) + 1}
                        </button>
                        <span className="truncate">{textOf(id)}</span>
                      </li>
                    ))}
                    {group.rowIds.length > 5 && (
                      <li className="text-muted-foreground">
                        And {writeFigure(group.rowIds.length - 5)} more
                      </li>
                    )}
                  </ol>
                  {group.matchScore < 1 && <Badge>{Math.round(group.matchScore * 100)}%</Badge>}
                  {canEdit && (
                    <Button
                      variant="outline"
                      size="sm"
                      onClick={() => void merge([group]).catch(() => {})}
                    >
                      Merge
                    </Button>
                  )}
                </li>
              ))}
              {groups.length > shown && (
                <li className="px-3 py-2 text-muted-foreground">
                  And {counted(groups.length - shown, 'group')} more
                </li>
              )}
            </ul>
          </>
        )}
      </DialogBody>
      <DialogFooter>
        {canEdit && groups && groups.length > 1 && (
          <Button
            variant="outline"
            className="mr-auto"
            onClick={() => void mergeAll(groups).catch(() => {})}
          >
            Merge all {writeFigure(groups.length)} groups
          </Button>
        )}
        <DialogClose>Close</DialogClose>
        <Button disabled={!chosen.length || share !== undefined} onClick={find}>
          Find duplicates
        </Button>
      </DialogFooter>
    </Dialog>
  )
}
