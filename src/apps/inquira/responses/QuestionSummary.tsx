/*
 * Sums up what was answered to one question, in a card of its own. Types that can be counted are
 * fetched as counts and run through summarize, which feeds the figures, bars, chart, table or
 * matrix; the other types show their latest texts. Neither branch is mounted before the card is
 * near, and since the queries sit inside the branches, nothing is fetched until then. Both also
 * take the question's earlier versions, because an answer may have been given before the question
 * was changed.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { Bar } from '#core/ui/Bar.tsx'
import { Chart } from '#core/ui/ChartCard.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { useNear } from '#core/ui/useNear.ts'
import { answerText } from '#lib/forms/answerText.ts'
import type { FormQuestion } from '#lib/forms/form.ts'
import {
  type AnswerSummary,
  isCounted,
  type OptionCount,
  type QuestionVersions,
  summarize,
} from '#lib/forms/summary.ts'
import { answerCounts, latestAnswers, peopleCount } from '../records/responses.ts'
import { StatPill } from './StatPill.tsx'
import { type ChartView, ChartViewToggle, OptionCountTable, SummaryCard } from './SummaryCard.tsx'

interface QuestionSummaryProps {
  formId: string
  question: FormQuestion
  position: number
  /**
   * Looked up by version id, so that an answer is read with the question as it stood when it was
   * given.
   */
  versions: QuestionVersions
}

/** Counts a question once its card comes near the screen: of a long form, nobody reads all cards. */
export function QuestionSummary(props: QuestionSummaryProps) {
  const { question } = props
  const [place, isNear] = useNear()
  // The same div wraps the placeholder and the card, because it carries the ref by which nearness
  // is measured. The data attribute is there only while isNear holds, as React leaves out an
  // undefined one.
  return (
    <div ref={place} data-summary={isNear || undefined}>
      {isNear ? (
        isCounted(question.type) ? (
          <Counted {...props} />
        ) : (
          <Written {...props} />
        )
      ) : (
        <Skeleton className="h-40 w-full" />
      )}
    </div>
  )
}

function Counted({ formId, question, position, versions }: QuestionSummaryProps) {
  const { data, error, refetch } = useQuery(answerCounts(formId, question.id))
  // Who fills in a matrix may leave out any of its rows.
  const { data: people } = useQuery({
    ...peopleCount(formId, question.id),
    enabled: question.type === 'matrix',
  })
  // Held for this card alone, and back to horizontal bars when the card is mounted anew.
  const [view, setView] = useState<ChartView>('horizontal')
  // Asked before the data, so a failed reload shows the failure even where older counts are still
  // at hand.
  if (error) return <LoadFailure error={error} onRetry={refetch} />
  if (!data) return <Skeleton className="h-40 w-full" />
  const summary = summarize(question, versions, data)
  // Where summarize gives no options, the toggle and its three views all fall away, and the card
  // shows just the figures or the matrix.
  const { options } = summary
  // The separate head count is enabled for a matrix alone; for other types, and until it has
  // arrived, the number from the summary stands in.
  return (
    <SummaryCard
      title={question.title}
      type={question.type}
      position={position}
      responseCount={people ?? summary.people}
      toggle={
        options && (
          <ChartViewToggle
            value={view}
            onChange={setView}
            views={['horizontal', 'vertical', 'table']}
          />
        )
      }
    >
      <Figures summary={summary} places={question.type === 'number' ? 2 : 1} />
      {summary.matrix && <MatrixFigures matrix={summary.matrix} />}
      {options && view === 'table' && <OptionCountTable counts={options} />}
      {options && view === 'horizontal' && <Bars counts={options} />}
      {options && view === 'vertical' && (
        <div className="flex h-56 flex-col">
          <Chart
            title={question.title}
            kind="bar"
            data={options.map(({ name, count }) => ({ name, count }))}
            xKey="name"
            series={[{ key: 'count', label: 'Answers' }]}
            hideLegend
          />
        </div>
      )}
    </SummaryCard>
  )
}

/**
 * Least and most are read without a check once there is an average, so summarize has to give all
 * three together.
 */
function Figures({ summary, places }: { summary: AnswerSummary; places: number }) {
  const { average, least, most, promoters, uncounted } = summary
  const { figure } = useNotation()
  // An average of 0 is still shown, since it is compared with undefined, while an uncounted number
  // of 0 counts as nothing to show.
  if (average === undefined && !uncounted) return null
  return (
    <p className="mb-3 flex flex-wrap gap-2">
      {promoters !== undefined && <StatPill label="NPS" value={figure(promoters)} />}
      {average !== undefined && (
        <>
          <StatPill label="Average" value={figure(average, places)} />
          <StatPill label="Lowest" value={figure(least!)} />
          <StatPill label="Highest" value={figure(most!)} />
        </>
      )}
      {uncounted && (
        <StatPill label="From before a change, not counted" value={figure(uncounted)} />
      )}
    </p>
  )
}

/**
 * Draws either shares or average places, depending on whether an option has a place. A share is a
 * percentage, so 40 fills 0.4 of the bar. A place is better the lower it is: among four options,
 * place 1 fills the bar, place 2.5 gives 1 - 1.5 / 4 = 0.625, and place 4 still leaves 0.25, so
 * that the last option keeps a visible bar. Names serve as keys and must differ within a question.
 */
function Bars({ counts }: { counts: readonly (OptionCount & { place?: number })[] }) {
  const { figure } = useNotation()
  return (
    <ul className="flex flex-col gap-2.5">
      {counts.map(({ name, count, share, place }) => (
        <li key={name}>
          <p className="mb-1 flex justify-between gap-4">
            <span className="wrap-anywhere min-w-0">{name}</span>
            <span className="shrink-0 text-muted-foreground tabular-nums">
              {place === undefined
                ? `${figure(count)} · ${figure(share, 1)}%`
                : `On average ${figure(place, 1)}.`}
            </span>
          </p>
          <Bar
            fraction={place === undefined ? share / 100 : 1 - (place - 1) / counts.length}
            className="h-1.5"
          />
        </li>
      ))}
    </ul>
  )
}

/**
 * The header is taken from the first row, so each row has to hold the same columns in the same
 * order. A cell's shade grows with its share up to 35% of the primary color: a share of 100 gives
 * 35%, one of 50 gives 17.5%, which leaves the number readable on top.
 */
function MatrixFigures({ matrix }: { matrix: NonNullable<AnswerSummary['matrix']> }) {
  const { figure } = useNotation()
  return (
    <div className="overflow-x-auto">
      <table className="w-full tabular-nums">
        <thead className="text-muted-foreground text-xs">
          <tr>
            <td />
            {matrix[0]?.counts.map(({ name }) => (
              <th key={name} className="px-2 pb-1 font-normal">
                {name}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {matrix.map(({ row, counts }) => (
            <tr key={row} className="border-t">
              <th className="wrap-anywhere py-1.5 pr-3 text-left font-normal">{row}</th>
              {counts.map(({ name, count, share }) => (
                <td
                  key={name}
                  className="px-2 text-center"
                  style={{
                    background: `color-mix(in oklab, var(--primary) ${share * 0.35}%, transparent)`,
                  }}
                >
                  {figure(count)}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}

/** The latest texts; there is nothing to count. */
function Written({ formId, question, position, versions }: QuestionSummaryProps) {
  const { data, error, refetch } = useQuery(latestAnswers(formId, question.id))
  // A failure of this count is not shown: the card then falls back to the number of texts listed
  // and leaves out the note about the latest ones.
  const { data: people } = useQuery(peopleCount(formId, question.id))
  if (error) return <LoadFailure error={error} onRetry={refetch} />
  if (!data) return <Skeleton className="h-40 w-full" />
  // Each answer is put into words by the version of the question that it belongs to, or by today's
  // question if that version is not in the map. Answers that come out as empty text are dropped,
  // so this list can be shorter than what was fetched.
  const shown = data.flatMap(({ id, answer, respondent, version_id }) => {
    const text = answerText(answer, versions.get(version_id) ?? question)
    return text ? { id, text, respondent } : []
  })
  // A name is left out below a text when it is unknown or is the very text shown, as it can be
  // where the question asks for the name. With 40 people and 10 texts listed, the closing note
  // says that these are the latest 10.
  return (
    <SummaryCard
      title={question.title}
      type={question.type}
      position={position}
      responseCount={people ?? shown.length}
    >
      {shown.length === 0 ? (
        <p className="text-muted-foreground">Nobody has answered this.</p>
      ) : (
        <ul className="flex flex-col gap-2">
          {shown.map(({ id, text, respondent }) => (
            <li key={id} className="rounded-md bg-muted px-3 py-2">
              <p className="wrap-anywhere line-clamp-3">{text}</p>
              {respondent !== '—' && respondent !== text && (
                <p className="mt-0.5 text-muted-foreground text-xs">{respondent}</p>
              )}
            </li>
          ))}
        </ul>
      )}
      {(people ?? 0) > shown.length && (
        <p className="mt-2 text-muted-foreground text-xs">
          The latest {shown.length}. The table has all.
        </p>
      )}
    </SummaryCard>
  )
}
