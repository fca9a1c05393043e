/*
 * Shows the saved snapshots beside a comparison of two of them, and the dialogs to capture, view
 * and preview going back. SnapshotHistory loads the snapshots and today's data, then History holds
 * the state: the trigger filter, the two chosen sides, the open dialogs and the entry to scroll
 * to. History puts today's data in front of the saved snapshots as one more entry, settles which
 * two ids are compared and hands the result to Comparison, which reports new choices back through
 * onChoose. Comparison also exports the result as a PDF, and RestorePreview runs the same diff
 * with today as the starting side.
 */
import { Camera, Eye, FileBraces, FileText, RotateCcw, Trash2 } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { savePdf } from '#core/papers/savePaper.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { EmptyHint, EmptyState } from '#core/ui/EmptyState.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Section, Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { currencySymbolFor } from '#lib/currency.ts'
import type { SnapshotData } from '#lib/equity/snapshot.ts'
import { fileNamePart } from '#lib/text.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { joinQueries } from '../../parts/joinQueries.ts'
import { deleteCommand } from '../../parts/recordCommands.ts'
import { type CapTableSnapshot, useCapTableSnapshots } from '../../records/snapshots.ts'
import { CaptureDialog } from './CaptureDialog.tsx'
import {
  type ComparedSnapshot,
  compareSnapshots,
  countSnapshotsByTrigger,
  dataOf,
  diffSnapshots,
  filterSnapshotsByTrigger,
  type SnapshotComparison,
} from './compareSnapshots.ts'
import { DiffSummary } from './DiffSummary.tsx'
import { DiffTables } from './DiffTables.tsx'
import { exportSnapshotJson } from './exportSnapshotJson.ts'
import { SnapshotDetails } from './SnapshotDetails.tsx'
import { SnapshotListItem } from './SnapshotListItem.tsx'
import { captureTime, triggerLook } from './snapshotWords.ts'
import { useToday } from './useToday.ts'

/** The cap table as it was, set against what it became. */
export default function SnapshotHistory() {
  const { companyId } = useEquity()
  const { query } = useCapTableSnapshots(companyId)
  // The key on History remounts it when the company changes, so that a filter, chosen sides or an
  // open dialog of one company do not carry over to the next.
  return (
    <QueryView
      query={joinQueries([query, useToday()])}
      failure="The snapshots could not be loaded."
    >
      {([snapshots, today]) => <History key={companyId} snapshots={snapshots} today={today} />}
    </QueryView>
  )
}

/**
 * Stands for the live cap table among the snapshot ids. Sides are looked up by id and the first
 * match wins, so no stored snapshot may use this id.
 */
const todayId = 'today'

interface HistoryProps {
  /** The newest first. */
  snapshots: CapTableSnapshot[]
  /**
   * The live figures in the shape that a snapshot stores, so both can go through the same diff.
   */
  today: SnapshotData
}

function History({ snapshots, today }: HistoryProps) {
  const { company, companyId, canEdit } = useEquity()
  const { deleteSnapshot } = useCapTableSnapshots(companyId)
  const [trigger, setTrigger] = useState('all')
  // The ids as chosen, which may name a snapshot that has since been deleted. Side a stays
  // undefined until the first choice; read idA and idB below for what is really compared.
  const [sides, setSides] = useState<{ a?: string; b: string }>({ b: todayId })
  // Holds the snapshot itself and not its id, so the open dialog does not depend on the list still
  // containing it.
  const [viewed, setViewed] = useState<CapTableSnapshot>()
  const [restored, setRestored] = useState<CapTableSnapshot>()
  const [isCapturing, setCapturing] = useState(false)
  // The id that CaptureDialog reports after saving. It marks the entry in the list and is cleared
  // two seconds after the scroll.
  const [focused, setFocused] = useState<string>()
  // The list elements by snapshot id, filled by the register callback below. A ref fits because
  // adding an element must not cause another render.
  const entries = useRef(new Map<string, HTMLElement>())

  // A new entry comes with the next list, so this also waits for the list.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above.
  useEffect(() => {
    // Right after a save the id can be set while the list does not hold the entry yet. The effect
    // then leaves focused as it is and tries again when snapshots changes.
    const entry = focused && entries.current.get(focused)
    if (!entry) return
    entry.scrollIntoView({ block: 'nearest', behavior: 'smooth' })
    // The cleanup cancels this timer, so a list that reloads within the two seconds scrolls again
    // and starts the time anew instead of ending the mark early.
    const timer = setTimeout(() => setFocused(undefined), 2000)
    return () => clearTimeout(timer)
  }, [focused, snapshots])

  const take: Command = {
    id: 'snapshot.take',
    label: 'Take snapshot',
    icon: Camera,
    group: 'History',
    available: canEdit,
    run: () => setCapturing(true),
  }
  // The same command object feeds the toolbar button. This hook, like the others, has to run
  // before the early return for an empty list, since React needs the same hooks on each render.
  useCommands([take])

  // Today comes first, so it leads the options of both selects. The memo keeps the array identical
  // while its inputs are, which spares the comparison a new run when a dialog opens or the filter
  // changes.
  const compared = useMemo<ComparedSnapshot[]>(
    () => [
      {
        id: todayId,
        label: 'Today’s cap table',
        created_at: new Date().toISOString(),
        snapshot_data: { ...today },
      },
      ...snapshots,
    ],
    [today, snapshots],
  )
  // Until someone chooses, the latest snapshot is set against today; the same when one was deleted.
  const known = (id: string | undefined) => compared.some((snapshot) => snapshot.id === id)
  // With snapshots s3, s2 and s1 and no choice made, this gives s3 against today. If s2 was chosen
  // and then deleted, it is no longer known and the side falls back to s3. It is undefined only
  // when there are no snapshots.
  const idA = known(sides.a) ? sides.a : snapshots[0]?.id
  const idB = known(sides.b) ? sides.b : todayId
  const comparison = useMemo(() => compareSnapshots(compared, idA, idB), [compared, idA, idB])

  // Stores both sides as they are shown, with the chosen one written last so that it wins. With s3
  // against today, choosing s2 for b keeps a at s3, and a later s4 no longer moves it.
  const choose = (side: 'a' | 'b', id: string) => setSides({ a: idA, b: idB, [side]: id })

  // Each id ends in the snapshot's id, which keeps the commands of different entries apart.
  // Without the right to edit, the delete command is left out of the list altogether.
  const commandsOf = (snapshot: CapTableSnapshot): Command[] => [
    {
      id: `snapshot.view.${snapshot.id}`,
      label: 'View snapshot',
      icon: Eye,
      run: () => setViewed(snapshot),
    },
    {
      id: `snapshot.restore.${snapshot.id}`,
      label: 'Restore preview',
      icon: RotateCcw,
      run: () => setRestored(snapshot),
    },
    {
      id: `snapshot.json.${snapshot.id}`,
      label: 'Export JSON',
      icon: FileBraces,
      run: () => exportSnapshotJson(snapshot, company.name),
    },
    ...(canEdit
      ? [
          {
            ...deleteCommand({
              id: `snapshot.delete.${snapshot.id}`,
              label: 'Delete snapshot',
              available: true,
              title: `Delete “${snapshot.label}”?`,
              description: 'The cap table itself stays as it is.',
              remove: () => deleteSnapshot(snapshot.id),
            }),
            icon: Trash2,
          },
        ]
      : []),
  ]

  // The filter narrows the list alone. The comparison works on all snapshots, so a side may be one
  // that the list hides at the moment.
  const shown = filterSnapshotsByTrigger(snapshots, trigger)
  // Counted before filtering, so the select keeps offering each trigger with its full count. If
  // the last snapshot of the chosen trigger is deleted, the filter keeps its value and the list
  // gives way to the hint.
  const counts = countSnapshotsByTrigger(snapshots)
  // Built once and placed in both returns below, because the first snapshot is taken from the
  // empty state.
  const dialogs = (
    <>
      {isCapturing && (
        <CaptureDialog data={today} onSaved={setFocused} onClose={() => setCapturing(false)} />
      )}
      {viewed && (
        <Dialog open onOpenChange={() => setViewed(undefined)} title={viewed.label} size="sm">
          <DialogBody>
            <SnapshotDetails snapshot={viewed} />
          </DialogBody>
          <DialogFooter>
            <DialogClose>Close</DialogClose>
          </DialogFooter>
        </Dialog>
      )}
      {restored && (
        <RestorePreview snapshot={restored} today={today} onClose={() => setRestored(undefined)} />
      )}
    </>
  )

  if (snapshots.length === 0) {
    return (
      <>
        <EmptyState
          icon={Camera}
          title="No snapshots yet"
          description="A snapshot keeps the cap table as it is, so that you can see later what changed."
          {...(canEdit && { actionLabel: 'Take snapshot', onAction: () => setCapturing(true) })}
        />
        {dialogs}
      </>
    )
  }

  return (
    <>
      <Toolbar>
        <Select
          aria-label="Trigger"
          className="w-52"
          value={trigger}
          onValueChange={setTrigger}
          options={Object.entries(counts).map(([value, count]) => ({
            value,
            label: value === 'all' ? 'All snapshots' : triggerLook(value).label,
            detail: String(count),
          }))}
        />
        <CommandButton command={take} variant="default" size="sm" className="ml-auto" />
      </Toolbar>
      <div className="@container shrink-0">
        <div className="grid @4xl:grid-cols-[20rem_minmax(0,1fr)] grid-cols-1 items-start gap-5">
          {shown.length > 0 ? (
            <ol
              aria-label="Snapshots"
              className="flex @4xl:max-h-[calc(100dvh-12rem)] flex-col gap-2 @4xl:overflow-y-auto p-1"
            >
              {shown.map((snapshot, i) => (
                <SnapshotListItem
                  key={snapshot.id}
                  snapshot={snapshot}
                  isLast={i === shown.length - 1}
                  isCompared={snapshot.id === idA || snapshot.id === idB}
                  isFocused={snapshot.id === focused}
                  commands={commandsOf(snapshot)}
                  register={(id, element) => {
                    // React passes the element when it is mounted and null when it goes. Deleting
                    // on null keeps the effect above from scrolling to an element that has left
                    // the page.
                    if (element) entries.current.set(id, element)
                    else entries.current.delete(id)
                  }}
                />
              ))}
            </ol>
          ) : (
            <EmptyHint icon={Camera} title="None of this kind" hint="Choose another kind above." />
          )}
          <Comparison
            snapshots={compared}
            comparison={comparison}
            idA={idA}
            idB={idB}
            onChoose={choose}
          />
        </div>
      </div>
      {dialogs}
    </>
  )
}

interface ComparisonProps {
  snapshots: ComparedSnapshot[]
  /**
   * Undefined when either id is not among the snapshots; the PDF command is then unavailable and
   * no tables are drawn.
   */
  comparison: SnapshotComparison | undefined
  idA: string | undefined
  idB: string
  onChoose: (side: 'a' | 'b', id: string) => void
}

function Comparison({ snapshots, comparison, idA, idB, onChoose }: ComparisonProps) {
  const { company, settings } = useEquity()
  // Built from the comparison on screen, so the PDF holds the same two sides and the same diff as
  // the tables below.
  const exportPdf: Command = {
    id: 'snapshot.pdf',
    label: 'Export PDF',
    icon: FileText,
    available: comparison !== undefined,
    run: async () => {
      // Narrows the type for the calls below and stops a run that comes without a comparison.
      if (!comparison) return
      try {
        // Loads the drawing code when someone exports, not with the screen. It sits inside the try
        // so that a failed load also ends in the error toast.
        const { drawComparison } = await import('./comparisonPdf.ts')
        const pdf = await drawComparison(comparison, {
          companyName: company.name,
          locale: settings.locale,
          currencySymbol: currencySymbolFor(settings.currency),
        })
        savePdf(`${fileNamePart(company.name)}-cap-table-comparison.pdf`, pdf)
        toast.success('Comparison exported as PDF')
      } catch (error) {
        console.error(error)
        toast.error('The comparison could not be exported')
      }
    },
  }
  // Today's entry gets no capture time, because its created_at is merely the moment at which the
  // list was put together.
  const options = snapshots.map(({ id, label, created_at: takenAt }) => ({
    value: id,
    label,
    detail: id === todayId ? undefined : captureTime(takenAt),
  }))
  return (
    <Section
      title="What changed"
      className="@max-4xl:order-first min-w-0"
      actions={<CommandButton command={exportPdf} variant="ghost" size="sm" />}
    >
      <div className="grid grid-cols-[minmax(0,1fr)_auto_minmax(0,1fr)] items-center gap-2">
        <Select
          aria-label="From"
          options={options}
          value={idA}
          onValueChange={(id) => onChoose('a', id)}
        />
        <span className="text-muted-foreground">to</span>
        <Select
          aria-label="To"
          options={options}
          value={idB}
          onValueChange={(id) => onChoose('b', id)}
        />
      </div>
      {comparison && (
        <>
          <DiffSummary summary={comparison.full.summary} />
          <DiffTables diff={comparison.full} />
        </>
      )}
    </Section>
  )
}

interface RestorePreviewProps {
  snapshot: CapTableSnapshot
  today: SnapshotData
  onClose: () => void
}

/** What going back to a snapshot would change. It keeps figures, and not the whole records, so it stays a preview. */
function RestorePreview({ snapshot, today, onClose }: RestorePreviewProps) {
  // Today is side a here, the reverse of the default comparison. A holder with 100 shares in the
  // snapshot who is gone today shows as added with +100, since going back would bring them in
  // again.
  const diff = useMemo(() => diffSnapshots(today, dataOf(snapshot)), [today, snapshot])
  return (
    <Dialog open onOpenChange={onClose} title={`Back to “${snapshot.label}”`} size="xl">
      <DialogBody>
        <Notice>
          This is how today’s cap table would have to change. Nothing is written: a snapshot keeps
          the figures and not the whole records.
        </Notice>
        <DiffSummary summary={diff.summary} />
        <DiffTables diff={diff} />
      </DialogBody>
      <DialogFooter>
        <DialogClose>Close</DialogClose>
      </DialogFooter>
    </Dialog>
  )
}
