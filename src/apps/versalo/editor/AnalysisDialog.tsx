/*
 * Shows an analysis of one file in a dialog: its words by match and their price, its repetitions,
 * its quality and its inconsistent translations. The sections compute their figures from the
 * segments passed in, and keep them until these change. Only the word count also needs the
 * database, which tells what segments the memory knows. The dialog itself changes no segment:
 * jumping to one and propagating repetitions are handed to the caller's callbacks.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { counted, useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Sparkline } from '#core/ui/Sparkline.tsx'
import { sum } from '#lib/number.ts'
import {
  type AnalysisCategory,
  analysisCategories,
  computeFileAnalysis,
  computeMatchBands,
  contextKey,
  findInconsistencies,
  groupRepetitions,
  type Propagation,
  propagations,
} from '../parts/repetitions.ts'
import { scoreSegmentQuality } from '../qa/segmentQuality.ts'
import type { Translation } from '../records/files.ts'
import type { Segment } from '../records/segments.ts'

/**
 * Asks which segments of the file are known. The answer hangs on the memory as well as on the
 * segments, so both tables are named.
 */
const known = (translationId: string) =>
  tableQuery({
    key: ['versalo-known', translationId],
    tables: ['versalo_translation_memory', 'versalo_segments'],
    // A set, because `Words` looks up each segment's id in it.
    read: async () =>
      new Set(await callDatabase('versalo_known_segments', { p_translation_id: translationId })),
  })

interface AnalysisDialogProps {
  translation: Translation
  segments: readonly Segment[]
  onClose: () => void
  onGoTo: (id: string) => void
  /** Missing for those who only read. */
  onPropagate?: (repeated: readonly Propagation[]) => void
}

/** What a file costs, what of it is known, and where it was translated in two ways. */
export function AnalysisDialog({
  translation,
  segments,
  onClose,
  onGoTo,
  onPropagate,
}: AnalysisDialogProps) {
  // Only `Words` waits for the query, so the other sections are there while it loads or if it
  // fails. An empty set is a valid answer, that nothing is known, and `isEmpty` therefore says no,
  // which keeps the table. `open` is fixed: the dialog goes away only when the parent stops
  // drawing it after `onClose`.
  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && onClose()} title="Analysis" size="xl" isLive>
      <DialogBody className="flex flex-col gap-6">
        <QueryView
          query={useQuery(known(translation.id))}
          failure="The memory could not be asked."
          isEmpty={() => false}
        >
          {(ids) => <Words segments={segments} known={ids} />}
        </QueryView>
        <Repetitions segments={segments} onPropagate={onPropagate} />
        <Quality segments={segments} />
        <Inconsistencies
          translation={translation}
          segments={segments}
          onGoTo={(id) => {
            // The dialog is closed first, and then the parent is told where to go.
            onClose()
            onGoTo(id)
          }}
        />
      </DialogBody>
    </Dialog>
  )
}

/**
 * `Object.fromEntries` forgets which keys it was given, hence the cast. It holds as long as
 * `analysisCategories` names each category.
 */
const weights = Object.fromEntries(
  analysisCategories.map(({ category, defaultWeight }) => [category, defaultWeight]),
) as Record<AnalysisCategory, number>

/**
 * Counts the file's words by category and prices them. The price affects only the cost and is
 * forgotten when the dialog goes.
 */
function Words({
  segments,
  known: ids,
}: {
  segments: readonly Segment[]
  known: ReadonlySet<string>
}) {
  const { figure } = useNotation()
  // Kept as typed, so that a half-written number isn't changed under the cursor. An empty field
  // becomes 0 through `Number`, and the cost is then hidden.
  const [rate, setRate] = useState('')
  // What the memory knows counts as a full match: a segment at 75 rises to 100 if its id is in the
  // set, and stays at 75 if not. The segments are copied, as the passed ones belong to the caller.
  // Within this function the name hides the imported `counted`.
  const counted = useMemo(
    () =>
      segments.map((segment) => ({
        ...segment,
        match_percent: ids.has(segment.id) ? 100 : segment.match_percent,
      })),
    [segments, ids],
  )
  // Runs again for each change of the price. `rows` fills the body of the table, and the remaining
  // fields its foot and the cost.
  const { rows, ...total } = useMemo(
    () => computeFileAnalysis(counted, weights, Number(rate)),
    [counted, rate],
  )
  // Doesn't depend on the price, so typing one leaves it alone. It must use `counted` too, or the
  // saving would miss what the memory knows.
  const { leveragePercent } = useMemo(() => computeMatchBands(counted), [counted])
  const cells = 'px-2 py-1 text-right tabular-nums first:pl-0 first:text-left last:pr-0'
  return (
    <Section
      title="Words"
      description={`${leveragePercent}% of the effort is saved by what the memory knows.`}
    >
      <table className="w-full">
        <thead className="border-b text-muted-foreground text-xs">
          <tr>
            {['Match', 'Segments', 'Words', 'Counts', 'Weighted'].map((head) => (
              <th key={head} scope="col" className={`${cells} font-medium`}>
                {head}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((row) => (
            <tr
              key={row.category}
              className={row.segmentCount ? undefined : 'text-muted-foreground'}
            >
              <td className={cells}>{row.label}</td>
              <td className={cells}>{figure(row.segmentCount)}</td>
              <td className={cells}>{figure(row.wordCount)}</td>
              <td className={cells}>{Math.round(row.weight * 100)}%</td>
              <td className={cells}>{figure(row.weightedWords)}</td>
            </tr>
          ))}
        </tbody>
        <tfoot className="border-t font-medium">
          <tr>
            <td className={cells}>Total</td>
            <td className={cells}>{figure(total.totalSegments)}</td>
            <td className={cells}>{figure(total.totalWords)}</td>
            <td />
            <td className={cells}>{figure(total.totalWeightedWords)}</td>
          </tr>
        </tfoot>
      </table>
      <Field layout="row" label="Price of a word" help="In any currency; it isn’t kept.">
        <span className="flex items-center gap-3">
          <NumericInput step="0.001" className="w-28" value={rate} onChange={setRate} />
          {Number(rate) > 0 && (
            <span className="font-medium tabular-nums">= {figure(total.estimatedCost, 2)}</span>
          )}
        </span>
      </Field>
    </Section>
  )
}

/**
 * Shows how often source texts recur and offers to pass translations on. The button needs both
 * `onPropagate`, which readers lack, and at least one waiting entry; the groups are listed either
 * way.
 */
function Repetitions({
  segments,
  onPropagate,
}: Pick<AnalysisDialogProps, 'segments' | 'onPropagate'>) {
  const groups = useMemo(() => [...groupRepetitions(segments).values()], [segments])
  const waiting = useMemo(() => propagations(segments), [segments])
  // Comes after the hooks, which must run in the same order on each render.
  if (groups.length === 0) return null
  // `toSorted` makes a new list, so the remembered groups keep their order. The five largest are
  // shown, each by the source text of its first segment.
  const most = groups.toSorted((a, b) => b.segmentIds.length - a.segmentIds.length).slice(0, 5)
  // Counts over all groups, not just the five shown: groups of 4, 3 and 2 make 9 segments.
  const count = sum(groups.map(({ segmentIds }) => segmentIds.length))
  return (
    <Section
      title="Repetitions"
      description={`${counted(groups.length, 'repetition group')} (${counted(count, 'segment')})`}
      actions={
        onPropagate &&
        waiting.length > 0 && (
          <Button size="sm" variant="outline" onClick={() => onPropagate(waiting)}>
            Propagate ({waiting.length})
          </Button>
        )
      }
    >
      <ul>
        {most.map(({ key, segmentIds }) => (
          <li key={key} className="truncate">
            {segments.find(({ id }) => id === segmentIds[0])?.source_text}{' '}
            <span className="text-muted-foreground">×{segmentIds.length}</span>
          </li>
        ))}
      </ul>
    </Section>
  )
}

/**
 * Gives the mean score of the translated segments and its course through the file.
 */
function Quality({ segments }: { segments: readonly Segment[] }) {
  // Segments whose translation is empty or only blanks are left out, so a file just begun isn't
  // marked down for what is still open. The order of the file is kept, which the sparkline relies
  // on.
  const scores = useMemo(
    () =>
      segments
        .filter(({ target_text }) => target_text.trim())
        .map((segment) => scoreSegmentQuality(segment).overallScore),
    [segments],
  )
  // Also keeps `average` from dividing 0 by 0, which would show as NaN.
  if (scores.length === 0) return null
  const average = (list: readonly number[]) =>
    list.reduce((sum, score) => sum + score, 0) / list.length
  // Keeps the line to 40 points at most by averaging neighbours. 100 scores give groups of 3 and
  // so 34 points, the last of them from a single score; up to 40 scores get a point each.
  const size = Math.max(1, Math.ceil(scores.length / 40))
  // The last slice may be shorter, and `average` divides by its real length. The figure beside the
  // line is the mean of all scores, not of these points.
  const course = Array.from({ length: Math.ceil(scores.length / size) }, (_, i) =>
    average(scores.slice(i * size, (i + 1) * size)),
  )
  return (
    <Section
      title="Quality"
      description="Length, completeness, numbers, tags and status, along the file."
    >
      <p className="flex items-center gap-4">
        <span className="font-semibold text-xl tabular-nums">
          {Math.round(average(scores))} of 100
        </span>
        <Sparkline data={course} width={240} />
      </p>
    </Section>
  )
}

interface InconsistenciesProps {
  translation: Translation
  segments: readonly Segment[]
  onGoTo: (id: string) => void
}

/**
 * Lists source texts that have several translations; a click leads to the first segment with that
 * wording.
 */
function Inconsistencies({ translation, segments, onGoTo }: InconsistenciesProps) {
  // Segments are compared only within the same context. The same source text can thus turn up in
  // two groups, so the context becomes part of the key to keep the list's keys apart. The file's
  // id is added to each segment for `findInconsistencies`. Sorting by the number of segments puts
  // the most frequent ones among the 50 shown; of 53 found, the last line reads "and 3 more".
  const found = useMemo(
    () =>
      // A command and a state, or one and many, are rightly translated in their own ways.
      [...Map.groupBy(segments, contextKey)]
        .flatMap(([context, group]) =>
          findInconsistencies(
            group.map((segment) => ({ ...segment, file_id: translation.file_id })),
          ).map((each) => ({ ...each, key: context + each.sourceText })),
        )
        .sort((a, b) => b.segmentCount - a.segmentCount),
    [segments, translation.file_id],
  )
  if (found.length === 0) return null
  return (
    <Section
      title="Translated in several ways"
      description="The same words, with different translations."
    >
      <ul className="flex flex-col gap-3">
        {found.slice(0, 50).map(({ key, sourceText, translations }) => (
          <li key={key}>
            <p className="line-clamp-2 font-medium">{sourceText}</p>
            <ul>
              {translations.map(({ text, segmentIds }) => (
                <li key={text}>
                  <button
                    type="button"
                    className="w-full rounded-sm px-2 py-0.5 text-left hover:bg-accent"
                    onClick={() => onGoTo(segmentIds[0]!)}
                  >
                    {text} <span className="text-muted-foreground">×{segmentIds.length}</span>
                  </button>
                </li>
              ))}
            </ul>
          </li>
        ))}
      </ul>
      {found.length > 50 && <p className="text-muted-foreground">and {found.length - 50} more</p>}
    </Section>
  )
}
