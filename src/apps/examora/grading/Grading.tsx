/*
 * Lets somebody grade written answers one after another. Grading loads the waiting answers, and
 * nextAnswer picks the one to show from what was clicked and what was already on the screen.
 * GradeForm fetches the solution and rubric for that answer, works out the points from the rubric,
 * a typed number or a proposal, and saves them. Afterwards it reports the graded answer, which
 * Grading keeps for going back once, and leaves, so that the next answer can follow.
 */
import { useQuery } from '@tanstack/react-query'
import { PenLine, Undo2 } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import type { Json } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useDirtyFlag, useUnsavedChanges } from '#core/frame/UnsavedChangesGuard.tsx'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { LoadFailure, QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { roundTo } from '#lib/number.ts'
import { readList, readObject, readText } from '#lib/read.ts'
import { plural } from '#lib/text.ts'
import { QuestionPicture } from '../parts/QuestionPicture.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { useExamoraAI } from '../parts/useExamoraAI.ts'
import { useFigures } from '../records/figures.ts'
import { grade } from '../records/results.ts'
import { performanceLevels, readRubric, rubricShare } from '../rubrics/rubrics.ts'
import { nextAnswer } from './nextAnswer.ts'

const states = {
  pending: { label: 'Pending', tone: 'warning' },
  in_review: { label: 'In Review', tone: 'primary' },
} as const

/** Written answers, without a name: those to one question after each other, so that all are judged alike. */
export default function Grading() {
  const { workspaceId } = useExamora()
  const query = useFigures('examora_to_grade', { p_workspace_id: workspaceId }, [
    'examora_responses',
    'examora_results',
  ])
  const { confirmLeave } = useUnsavedChanges()
  // A click sets chosen, while begun follows whatever is shown. Both are needed so that a reload
  // that puts new rows first doesn't take the answer away from under somebody's hands.
  const [chosen, setChosen] = useState<string>()
  const [begun, setBegun] = useState<string>()
  const current = nextAnswer(query.data ?? [], chosen, begun)
  const currentId = current?.id
  // Runs after the render, so the next list is compared with the answer that was really on the
  // screen.
  useEffect(() => setBegun(currentId), [currentId])
  const [last, setLast] = useState<Graded>()
  const [isBack, setBack] = useState(false)
  // The form for going back replaces the list. This return stands below all hooks, because React
  // needs them to run in the same order at each render. The form is mounted anew each time and so
  // starts with the points and the note of the last grading.
  if (last && isBack) {
    const leave = () => setBack(false)
    return <GradeForm answer={last.answer} given={last} onDone={setLast} onLeave={leave} />
  }
  return (
    <>
      {last && (
        <Button variant="outline" className="self-start" onClick={() => setBack(true)}>
          <Undo2 aria-hidden /> Back to the last one
        </Button>
      )}
      <QueryView
        query={query}
        failure="The answers could not be loaded."
        empty={
          <EmptyState
            icon={PenLine}
            title="Nothing to grade"
            description="What people write in a test waits here for somebody who doesn’t know whose it is."
          />
        }
      >
        {(rows) => {
          // Rows alone don't promise an answer to show, and the form can't be drawn without one.
          if (!current) return null
          return (
            <div className="@container">
              <div className="grid @3xl:grid-cols-[18rem_1fr] items-start gap-4">
                <ul className="flex max-h-36 @3xl:max-h-[calc(100dvh-8rem)] flex-col gap-1.5 overflow-y-auto">
                  {rows.map((row) => (
                    <li key={row.id}>
                      <button
                        type="button"
                        aria-current={row.id === current.id}
                        onClick={async () => {
                          // The question about unsaved changes comes before the switch, because
                          // the form is keyed by the answer and loses its input when another is
                          // chosen. A click on the current row asks nothing.
                          if (row.id !== current.id && (await confirmLeave())) setChosen(row.id)
                        }}
                        className={cn(
                          'flex w-full flex-col gap-1 rounded-md border p-2.5 text-start',
                          row.id === current.id ? 'border-primary bg-primary-tint' : 'bg-card',
                        )}
                      >
                        <span className="truncate">{row.question}</span>
                        <span className="flex items-center justify-between gap-2 text-muted-foreground text-xs">
                          <span className="truncate">{row.assigned_to ?? row.assessment}</span>
                          <StatusBadge tone={states[row.state as keyof typeof states].tone}>
                            {states[row.state as keyof typeof states].label}
                          </StatusBadge>
                        </span>
                      </button>
                    </li>
                  ))}
                </ul>
                <GradeForm
                  key={current.id}
                  answer={current}
                  onDone={setLast}
                  onLeave={() => setChosen(undefined)}
                  onTaken={query.refetch}
                />
              </div>
            </div>
          )
        }}
      </QueryView>
    </>
  )
}

/** What somebody has just graded, in case they think again. */
interface Graded {
  /**
   * The points stay the text of the input, so that they can be put back and compared without
   * converting.
   */
  answer: GradeFormProps['answer']
  points: string
  note: string
}

interface GradeFormProps {
  answer: {
    id: string
    question: string
    content: unknown
    points: number
    answer: Json
    type: string
    assessment: string
  }
  /**
   * Present when an answer is graded again, and then the starting values; absent for the first
   * grading.
   */
  given?: Graded
  onDone: (graded: Graded) => void
  onLeave: () => void
  /** A colleague was a moment faster, or another window. */
  onTaken?: () => void
}

/**
 * With an endless staleTime a cached result doesn't grow old, so coming back to an answer doesn't
 * by itself call the function again.
 */
const helpFor = (id: string) =>
  tableQuery({
    key: ['examora-grading-help', id],
    tables: ['examora_questions'],
    staleTime: Number.POSITIVE_INFINITY,
    read: async () => readObject(await callDatabase('examora_take_up', { p_id: id })),
  })

/**
 * An answer is either a plain string or an object with a text; anything else shows as empty.
 */
const textOf = (answer: unknown) =>
  typeof answer === 'string' ? answer : readText(readObject(answer).text, '')

/**
 * The props fill the state just once, at mounting. The list therefore gives the form the id of the
 * answer as its key, or the levels and note of one answer would carry over to the next.
 */
function GradeForm({ answer, given, onDone, onLeave, onTaken }: GradeFormProps) {
  const { id, question, points: most, type } = answer
  const { figure } = useNotation()
  const help = useQuery(helpFor(id))
  const solution = readObject(help.data?.solution)
  const rubric = readRubric(solution.rubric)
  const [levels, setLevels] = useState<Record<string, number>>({})
  // Undefined means that nobody typed and the rubric decides; any string, even an empty one, goes
  // before the rubric.
  const [typed, setTyped] = useState(given?.points)
  const [note, setNote] = useState(given?.note ?? '')
  const call = useExamoraAI('propose_points')
  // Compared with the starting values, so reopening a graded answer is not yet a change, but a
  // single chosen level is.
  useDirtyFlag(
    'grade',
    typed !== given?.points || note !== (given?.note ?? '') || Object.keys(levels).length > 0,
    'This answer is not graded yet.',
  )
  // Asks for the key and not for its value, so a level worth 0 counts as judged. Without a rubric
  // this is undefined.
  const isJudged = rubric?.criteria.every((criterion) => criterion.id in levels)
  // A partly judged rubric gives no points yet, which keeps the save button disabled. Once
  // complete, its share is scaled to the points of the question: a share of 0.75 with 5 points
  // gives 3.75.
  const points =
    typed ??
    (rubric && isJudged ? String(roundTo(rubricShare(rubric.criteria, levels) * most, 2)) : '')
  const save = async () => {
    // What the grader had in view goes along with the new values: the answer itself and, when
    // grading again, the earlier points. For a first grading those are undefined.
    const seen = { id, answer: answer.answer, points: given && Number(given.points) }
    try {
      await grade(seen, Number(points), note)
    } catch (error) {
      // The list is reloaded since the answer may no longer be waiting. The error is thrown on, so
      // the lines below don't run: nothing is recorded as graded and the form isn't left.
      onTaken?.()
      throw error
    }
    // First the parent remembers this grading for the way back, then it leaves: from the list by
    // clearing the choice, from the second look by closing it.
    onDone({ answer, points, note })
    onLeave()
  }

  // The ref holds the latest callback, so the effect can depend on the error alone. With the
  // callback among the dependencies, a new function at a render would reload the list again for
  // the same error.
  const taken = useRef(onTaken)
  taken.current = onTaken
  useEffect(() => {
    if (help.error) taken.current?.()
  }, [help.error])
  if (help.error) return <LoadFailure error={help.error} onRetry={help.refetch} />
  return (
    <Card className="flex flex-col gap-4">
      <p className="text-muted-foreground">
        {answer.assessment} · {plural(most, 'point')}
      </p>
      <h2 className="whitespace-pre-wrap font-medium text-base">{question}</h2>
      <QuestionPicture content={answer.content} />
      <div
        className={cn(
          'wrap-anywhere max-h-96 overflow-y-auto whitespace-pre-wrap rounded-md border bg-muted p-4',
          type === 'code' && 'font-mono text-xs',
        )}
      >
        {textOf(answer.answer)}
      </div>
      <Solution solution={solution} />
      {rubric && (
        <fieldset className="flex flex-col gap-3">
          <legend className="mb-2 font-medium">{rubric.name}</legend>
          {rubric.criteria.map(({ id: key, name, description, weight }) => (
            <Field key={key} layout="row" label={`${name} · ${weight}%`} help={description}>
              <SegmentedControl
                label={name}
                value={String(levels[key] ?? '')}
                onValueChange={(value) => {
                  // Replaces the level of this one criterion and keeps the others.
                  setLevels({ ...levels, [key]: Number(value) })
                  // A typed number would otherwise hide the rubric. When grading again this also
                  // drops the earlier points, so the field is empty until all criteria have a
                  // level.
                  setTyped(undefined)
                }}
                options={performanceLevels.map(({ label, value }) => ({
                  value: String(value),
                  label,
                }))}
              />
            </Field>
          ))}
        </fieldset>
      )}
      {call.result && (
        <Notice
          title={`Proposed: ${figure(call.result.points)} of ${figure(most)}`}
          actions={
            <Button
              size="sm"
              variant="outline"
              onClick={() => setTyped(String(call.result?.points ?? ''))}
            >
              Take it over
            </Button>
          }
        >
          {call.result.reasons}
        </Notice>
      )}
      <AiNotice call={call} />
      <div className="grid grid-cols-[8rem_1fr] gap-4">
        <Field label={`Points, up to ${figure(most)}`}>
          <NumericInput step="0.01" value={points} onChange={setTyped} />
        </Field>
        <Field label="Why" optional help="For your colleagues.">
          <Textarea
            rows={2}
            maxLength={5000}
            value={note}
            onChange={({ target }) => setNote(target.value)}
          />
        </Field>
      </div>
      <footer className="flex justify-end gap-2">
        <AiButton call={call} variant="outline" onClick={() => call.run({ answerId: id })}>
          Propose points
        </AiButton>
        <Button disabled={points === ''} onClick={save}>
          Save and go on
        </Button>
      </footer>
    </Card>
  )
}

/** What helps to judge an answer, and what candidates never see. */
function Solution({ solution }: { solution: Record<string, unknown> }) {
  const model = readText(solution.model, '')
  // Each case is read as an object first, so that the fields can be looked up below.
  const cases = readList(solution.cases).map(readObject)
  // Without a model answer and cases there would be nothing to unfold.
  if (!model && cases.length === 0) return null
  return (
    <details className="rounded-md border p-3">
      <summary className="cursor-pointer font-medium">A good answer</summary>
      {model && <pre className="mt-2 overflow-x-auto whitespace-pre-wrap text-xs">{model}</pre>}
      {cases.map((each, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they never move.
        <pre key={i} className="mt-2 overflow-x-auto text-muted-foreground text-xs">
          {`${readText(each.input, '')} → ${readText(each.expected_output, '')}${each.is_hidden ? '   (hidden)' : ''}`}
        </pre>
      ))}
    </details>
  )
}
