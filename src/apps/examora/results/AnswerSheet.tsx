/*
 * Shows one invitation's answers beside the questions as they stood on its paper, with points,
 * notes and, where points were lost, the right answer. `sheetOf` gathers paper, key, counted
 * answers and those set aside; `AnswerSheet` matches them by question id. From there a grader can
 * change points through `PointsDialog`, or let an answer that was set aside count through
 * `countInstead`. Both write to the database and change nothing on the sheet themselves: it
 * follows when the tables it depends on are read anew.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { type Json, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { roundTo } from '#lib/number.ts'
import { readList, readObject } from '#lib/read.ts'
import { answerText } from '../grading/answerText.ts'
import { QuestionPicture } from '../parts/QuestionPicture.tsx'
import type { Paper, PaperQuestion } from '../quiz/paper.ts'
import { grade } from '../records/results.ts'

/**
 * The responses aren't among these tables. A new grade reaches the sheet because `grade` names
 * results and invitations as changed, so a new way of writing answers has to name one of these
 * three as well.
 */
const sheetOf = (invitationId: string) =>
  tableQuery({
    key: ['examora-sheet', invitationId],
    tables: ['examora_results', 'examora_invitations', 'examora_late_answers'],
    read: async () => {
      // This has to come first, as it tells which paper to read. Where `paper_id` is null, the
      // paper is looked up under the invitation's own id.
      const invitation = dataOf(
        await supabase
          .from('examora_invitations')
          .select('paper_id')
          .eq('id', invitationId)
          .maybeSingle(),
      )
      // These three don't depend on each other, so they run side by side.
      const [paper, answers, late] = await Promise.all([
        supabase
          .from('examora_papers')
          .select('shown, key')
          .eq('id', invitation?.paper_id ?? invitationId)
          .maybeSingle(),
        supabase
          .from('examora_responses')
          .select('id, question_id, answer, points, grade_note, awaits_grade')
          .eq('invitation_id', invitationId)
          .limit(1000),
        supabase
          .from('examora_late_answers')
          .select('id, question_id, answer, reason, taken_at, created_at')
          .eq('invitation_id', invitationId)
          .limit(1000),
      ])
      // `shown` is what the candidate saw and `key` holds the solutions by question id. Without a
      // paper the first is undefined, and the sheet has no sections to draw.
      return {
        paper: dataOf(paper)?.shown as unknown as Paper | undefined,
        keys: readObject(readObject(dataOf(paper)?.key).questions),
        answers: dataOf(answers) ?? [],
        late: dataOf(late) ?? [],
      }
    },
  })

/**
 * The reason `late` isn't here because its title needs the time of the answer. A reason known to
 * neither place gets an empty title.
 */
const besides: Partial<Record<string, string>> = {
  overtaken: 'Written in a window that didn’t know the newer answer',
  replaced: 'Counted before',
}

/** What somebody answered, question by question, as it was asked then. */
export function AnswerSheet({ invitationId }: { invitationId: string }) {
  const query = useQuery(sheetOf(invitationId))
  const { shortMoment, figure } = useNotation()
  // A copy of the answer as it was when somebody pressed Change. If the sheet is read anew while
  // the dialog is open, `grade` still sends what the grader had in view and not newer points.
  const [graded, setGraded] = useState<Graded>()
  return (
    <QueryView query={query} failure="The answers could not be loaded.">
      {({ paper, keys, answers, late }) => (
        <div className="flex flex-col gap-3">
          {paper?.sections.map((section) => (
            <Card key={section.id}>
              <h2 className="mb-2 font-medium">{section.title}</h2>
              <ol className="divide-y">
                {section.questions.map((question) => {
                  // Undefined where the question was left open; that shows as "No answer" and 0
                  // points.
                  const given = answers.find(({ question_id }) => question_id === question.id)
                  // An answer with `taken_at` has been taken over already, so offering it again
                  // would make no sense. Unlike `useAnswersBeside`, replaced ones stay in, so that
                  // an earlier choice can be undone.
                  const beside = late.filter(
                    ({ question_id, taken_at }) => question_id === question.id && !taken_at,
                  )
                  return (
                    <li key={question.id} className="flex flex-col gap-1 py-3">
                      <span className="flex justify-between gap-4">
                        <span className="whitespace-pre-wrap">{question.content.text}</span>
                        <span className="shrink-0 text-muted-foreground tabular-nums">
                          {question.points > 0 &&
                            (given?.awaits_grade
                              ? 'Waits for a grade'
                              : `${figure(roundTo(given?.points ?? 0, 2))} of ${figure(question.points)}`)}
                          {given && question.points > 0 && !given.awaits_grade && (
                            <Button
                              size="sm"
                              variant="ghost"
                              className="ml-2"
                              onClick={() => setGraded({ ...given, question })}
                            >
                              Change
                            </Button>
                          )}
                        </span>
                      </span>
                      <QuestionPicture content={question.content} />
                      <span className="wrap-anywhere whitespace-pre-wrap font-medium">
                        {given ? answerText(question, given.answer) || 'No answer' : 'No answer'}
                      </span>
                      {(given?.points ?? 0) < question.points && !given?.awaits_grade && (
                        <Right question={question} answer={rightAnswer(keys[question.id])} />
                      )}
                      {given?.grade_note && (
                        <span className="text-muted-foreground">{given.grade_note}</span>
                      )}
                      {beside.map((answer) => (
                        <Notice
                          key={answer.id}
                          tone={answer.reason === 'replaced' ? 'info' : 'warning'}
                          title={
                            answer.reason === 'late'
                              ? `Came after the end, ${shortMoment(answer.created_at)}`
                              : (besides[answer.reason] ?? '')
                          }
                          actions={
                            <Button
                              size="sm"
                              variant="outline"
                              onClick={() => countInstead(answer.id, question)}
                            >
                              Count this one
                            </Button>
                          }
                        >
                          {answerText(question, answer.answer)}
                        </Notice>
                      ))}
                    </li>
                  )
                })}
              </ol>
            </Card>
          ))}
          {graded && <PointsDialog graded={graded} onClose={() => setGraded(undefined)} />}
        </div>
      )}
    </QueryView>
  )
}

async function countInstead(id: string, { kind }: PaperQuestion) {
  // Only a written answer needs the question, since a person has to grade it before there is a
  // result again. Other kinds skip the dialog and go straight on.
  const isSure =
    kind !== 'written' ||
    (await confirm({
      title: 'Count this answer instead?',
      description: 'Somebody has to grade it first. Until then there is no result.',
      confirmLabel: 'Count this one',
    }))
  if (!isSure) return
  await write({
    run: () => callDatabase('examora_take_late', { p_id: id }),
    changes: ['examora_late_answers', 'examora_results', 'examora_invitations'],
    success: 'It counts now',
  })
}

/**
 * Has the id, answer and points that `grade` expects, and adds what the dialog shows: the earlier
 * note and the question.
 */
interface Graded {
  id: string
  answer: Json
  points: number | null
  grade_note: string | null
  question: PaperQuestion
}

/** Somebody was mistaken: a grader, or the key. The result follows at once. */
function PointsDialog({ graded, onClose }: { graded: Graded; onClose: () => void }) {
  const { question } = graded
  const { figure } = useNotation()
  // Only the field is rounded: 3.333 points appear as 3.33, while `graded` keeps 3.333 for the
  // comparison value that `grade` sends along. Text is held, and not a number, so that the field
  // can be empty while somebody types.
  const [points, setPoints] = useState(String(roundTo(graded.points ?? 0, 2)))
  const [note, setNote] = useState(graded.grade_note ?? '')
  return (
    <FormDialog
      title="Change the points"
      description={question.content.text}
      submitLabel="Save"
      size="sm"
      onClose={onClose}
      onSubmit={() => grade(graded, Number(points), note)}
    >
      <Field label={`Points, up to ${figure(question.points)}`}>
        <NumericInput required step="0.01" value={points} onChange={setPoints} />
      </Field>
      <Field label="Why" optional help="For your colleagues.">
        <Textarea
          rows={2}
          maxLength={5000}
          value={note}
          onChange={({ target }) => setNote(target.value)}
        />
      </Field>
    </FormDialog>
  )
}

/**
 * Drawn where an answer earned less than its question is worth and isn't waiting for a grade: 2 of
 * 5 points shows it, 5 of 5 doesn't, and neither does a question worth 0. An undefined answer
 * means there is nothing to show.
 */
const Right = ({ question, answer }: { question: PaperQuestion; answer: unknown }) =>
  answer !== undefined && (
    <span className="whitespace-pre-wrap text-success">Right: {answerText(question, answer)}</span>
  )

/** What would have been right, as if somebody had answered so; nothing where people judge. */
function rightAnswer(key: unknown): unknown {
  // The key is stored as loose JSON, so it is read field by field. Each kind keeps its solution
  // under another name, in the form that `answerText` takes for a given answer.
  const { kind, right, order, rows, numbers } = readObject(key)
  if (kind === 'choice') return right
  if (kind === 'ranking') return order
  if (kind === 'matrix') return rows
  // Of several accepted numbers the first stands for all: a list with the values 42 and 43 shows
  // 42. A kind not named here gives undefined, and `Right` stays empty.
  return kind === 'number' ? readObject(readList(numbers)[0]).value : undefined
}
