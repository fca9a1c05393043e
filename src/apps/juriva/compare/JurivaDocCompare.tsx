/*
 * Compares two texts line by line, lets the user decide on each change, and writes the accepted
 * ones into our document. The two chosen sides are loaded, compareDocuments turns them into rows,
 * and the decisions are laid over the rows to give shown, from which the list, the counts and the
 * saving all work. Decisions belong to one set of rows and are dropped when the rows change.
 * Saving reads the stored text once more and refuses if it no longer equals the compared one.
 */
import { useVirtualizer } from '@tanstack/react-virtual'
import { ArrowDown, ArrowUp, CheckCheck, ChevronLeft, Columns2, Save, XCircle } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { loadRecordTexts } from '#apps/scrivana/public.ts'
import { write } from '#core/data/write.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { PracticeMark } from '../parts/PracticeMark.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { recentDocuments } from '../records/documents.ts'
import { isSample } from '../records/sampled.ts'
import { acceptChanges, compareDocuments } from './compareDocuments.ts'
import { JurivaCompareRow } from './JurivaCompareRow.tsx'
import { SideChoice } from './SideChoice.tsx'
import { type ComparedText, useComparedTexts } from './useComparedTexts.ts'

/** Our text beside another one. What is accepted becomes a new version of ours. */
export function JurivaDocCompare({ onBack }: { onBack: () => void }) {
  const { scopeId, canEdit } = useJuriva()
  const { detail, open } = useFrame()
  const listed = recentDocuments.useList(scopeId).rows
  // Holds only what the user picked. A side that was not picked falls back to the defaults below,
  // so they keep following the address.
  const [chosen, setChosen] = useState<{ left?: ComparedText; right?: ComparedText }>({})
  // The document in the address comes first. Without one, the sample scope starts with its first
  // listed document and any other scope with nothing.
  const first = detail || (isSample(scopeId) ? listed[0]?.id : undefined)
  const left = chosen.left ?? (first ? { documentId: first } : undefined)
  // A sample fills the right side too, under the same id, until something else is chosen there.
  const right = chosen.right ?? (isSample(first) ? { documentId: first! } : undefined)
  const [before, after] = useComparedTexts(left, right)
  // Undefined until both texts are there, which is different from an empty list of rows. The memo
  // matters beyond speed: a new array would set off the effect that clears the decisions.
  const rows = useMemo(
    () => (before.data && after.data ? compareDocuments(before.data, after.data) : undefined),
    [before.data, after.data],
  )
  // Row id to accepted or rejected; an id that is missing is undecided.
  const [decided, setDecided] = useState<ReadonlyMap<string, boolean>>(new Map())
  // biome-ignore lint/correctness/useExhaustiveDependencies: another comparison has other rows.
  useEffect(() => setDecided(new Map()), [rows])
  // Decisions are merged in here and not in the comparison, so a press on a button doesn't compare
  // the texts again.
  const shown = useMemo(
    () => rows?.map((row) => ({ ...row, accepted: decided.get(row.id) ?? null })) ?? [],
    [rows, decided],
  )
  // Positions in shown, not ids: the types unchanged, modified, unchanged, removed give [1, 3].
  // The virtual list scrolls by these positions.
  const changes = useMemo(
    () => shown.flatMap(({ type }, i) => (type === 'unchanged' ? [] : [i])),
    [shown],
  )
  // A position in changes, not in shown. At -1 no change is marked, and the first press on 'Next
  // change' leads to 0.
  const [current, setCurrent] = useState(-1)
  const scroller = useRef<HTMLElement>(null)
  // Only the rows near the visible part are in the DOM, which keeps long contracts scrollable.
  const list = useVirtualizer({
    count: shown.length,
    getScrollElement: () => scroller.current,
    // Fits a row of one line, min-h-6. Rows that wrap are taller and get their real height through
    // measureElement.
    estimateSize: () => 24,
    overscan: 20,
  })
  const goTo = (n: number) => {
    // Wraps around at both ends: with 5 changes, 5 becomes 0 and -1 becomes 4. With no changes
    // this would be NaN, but the arrows are drawn only when there are some.
    const next = (n + changes.length) % changes.length
    setCurrent(next)
    list.scrollToIndex(changes[next]!, { align: 'center' })
  }
  // Builds a fresh map for all changes, so single decisions made earlier are overwritten.
  const decideAll = (isAccepted: boolean) =>
    setDecided(new Map(changes.map((i) => [shown[i]!.id, isAccepted])))
  const accepted = shown.filter((row) => row.accepted).length
  // Only a document as it is now can take the changes in. With a file or an older version on the
  // left this is undefined and saving is not available.
  const target = left && 'documentId' in left && !left.versionId ? left.documentId : undefined

  const save: Command = {
    id: 'compare.save',
    label: 'Save as new version',
    icon: Save,
    available: canEdit && accepted > 0 && target !== undefined && !isSample(target),
    run: async () => {
      // Also narrows both types for the closure below.
      if (!target || !before.data) return
      const texts = await loadRecordTexts()
      await write({
        run: async () => {
          // Read again right before writing, because the rows carry paths into the compared text
          // and would hit the wrong blocks in any other.
          const held = await texts.readText('juriva_documents', target)
          // The rows are about the text as it was compared.
          if (JSON.stringify(held.content) !== JSON.stringify(before.data)) {
            throw new Error('Somebody has changed this text meanwhile. Compare it once more.')
          }
          // Takes shown and not rows, since only shown carries the decisions. Rejected and
          // undecided changes leave our text as it was.
          const content = acceptChanges(before.data, shown)
          await texts.replaceText(held, content, `${accepted} changes taken in`)
        },
        changes: ['scrivana_documents', 'scrivana_versions', 'juriva_documents'],
        success: 'The changes stand in a new version',
        failure: 'The changes weren’t saved',
      })
      open(`editor/${target}`)
    },
  }
  useCommands([save])
  // The first side with an error. Retrying fetches that side again and leaves the other alone.
  const failed = [before, after].find(({ error }) => error)
  // With a side still unchosen nothing is loading, and the prompt to choose two texts is drawn
  // instead of the skeleton.
  const isLoading = Boolean(left && right && !rows && !failed)
  return (
    <div className="flex h-full min-h-0 flex-col gap-4">
      <PracticeMark />
      <div className="flex flex-wrap items-end gap-4">
        <IconButton icon={ChevronLeft} label="All documents" onClick={onBack} />
        <SideChoice
          label="Ours"
          documents={listed}
          value={left}
          onChange={(next) => setChosen({ ...chosen, left: next })}
        />
        <SideChoice
          label="The other"
          documents={listed}
          value={right}
          onChange={(next) => setChosen({ ...chosen, right: next })}
          takesFiles
        />
      </div>
      {rows && (
        <div className="flex flex-wrap items-center gap-2">
          <p className="@max-2xl/view:basis-full min-w-0 flex-1 text-muted-foreground tabular-nums">
            {changes.length === 0
              ? 'Both say the same.'
              : `${changes.length} changes, ${decided.size} decided, ${accepted} accepted`}
          </p>
          {changes.length > 0 && (
            <>
              <IconButton
                icon={ArrowUp}
                label="Previous change"
                onClick={() => goTo(current - 1)}
              />
              <IconButton icon={ArrowDown} label="Next change" onClick={() => goTo(current + 1)} />
              <CommandButton
                size="sm"
                command={{
                  id: 'compare.accept',
                  label: 'Accept all',
                  icon: CheckCheck,
                  run: () => decideAll(true),
                }}
              />
              <CommandButton
                size="sm"
                command={{
                  id: 'compare.reject',
                  label: 'Reject all',
                  icon: XCircle,
                  run: () => decideAll(false),
                }}
              />
              <CommandButton command={save} size="sm" variant="default" />
            </>
          )}
        </div>
      )}
      {failed?.error ? (
        <LoadFailure
          title="A text could not be read."
          error={failed.error}
          onRetry={() => void failed.refetch()}
        />
      ) : isLoading ? (
        <ListSkeleton items={8} showAvatar={false} />
      ) : rows ? (
        <section
          ref={scroller}
          aria-label="Both texts, line by line"
          className="min-h-64 flex-1 overflow-y-auto rounded-lg border bg-card"
        >
          <div className="relative" style={{ height: list.getTotalSize() }}>
            {list.getVirtualItems().map(({ index, start, key }) => {
              const row = shown[index]!
              return (
                <div
                  key={key}
                  ref={list.measureElement}
                  data-index={index}
                  className="absolute inset-x-0 top-0"
                  style={{ transform: `translateY(${start}px)` }}
                >
                  <JurivaCompareRow
                    row={row}
                    isCurrent={changes[current] === index}
                    onDecide={(id, isAccepted) =>
                      setDecided((held) => {
                        // A copy, because React skips an update that returns the same map. Accept
                        // and then reject leaves false; accept twice leaves no entry.
                        const next = new Map(held)
                        // A second press takes the decision back.
                        if (next.get(id) === isAccepted) next.delete(id)
                        else next.set(id, isAccepted)
                        return next
                      })
                    }
                  />
                </div>
              )
            })}
          </div>
        </section>
      ) : (
        <EmptyState
          icon={Columns2}
          title="Choose two texts"
          description="A document beside one of its versions, another document, or the Word file that the other side sent."
        />
      )}
    </div>
  )
}
