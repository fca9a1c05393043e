/*
 * Opens a question for editing, or a blank one when no id is given, and saves it. The dialog waits
 * for the stored question and then hands it to an inner form, which keeps the draft as opened
 * beside the draft being edited. On submit the two are compared, so that an existing question is
 * saved by its changes alone. Figures on how people did come from a separate query and don't hold
 * up the form.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { plural } from '#lib/text.ts'
import { useExamora } from '../parts/useExamora.ts'
import { createQuestions, type QuestionDraft, readQuestions } from '../records/tests.ts'
import { QuestionDetails, QuestionEditor } from './QuestionEditor.tsx'
import { changedDraft, newQuestion, problemOf, shownDraft, storedDraft } from './questionDraft.ts'

const oneQuestion = (id: string | undefined) =>
  tableQuery({
    key: ['examora-questions', 'one', id ?? null],
    tables: ['examora_questions', 'examora_question_options'],
    enabled: Boolean(id),
    // Null and not undefined when nothing is found, since a query may not resolve to undefined.
    read: async () => (await readQuestions({ ids: [id ?? ''] }))[0] ?? null,
  })

/** How the copies of a question did in the tests into which it was put. */
const figuresOf = (id: string | undefined) =>
  tableQuery({
    key: ['examora-question-figures', id ?? null],
    tables: ['examora_questions', 'examora_results'],
    enabled: Boolean(id),
    read: async () => {
      const copies = dataOf(
        await supabase
          .from('examora_questions')
          .select('id')
          .eq('copied_from', id ?? ''),
      )
      // The question itself comes first, followed by its copies, so that their results are counted
      // together.
      const ids = [id ?? '', ...(copies ?? []).map((copy) => copy.id)]
      const found = await supabase
        .from('examora_question_figures')
        .select('asked, answered, share')
        .in('question_id', ids.slice(0, 200))
      // One less than the ids, as the question isn't a copy of itself.
      return { copies: ids.length - 1, figures: dataOf(found) ?? [] }
    },
  })

export function QuestionDialog({ id, onClose }: { id?: string; onClose: () => void }) {
  const { data: question } = useQuery(oneQuestion(id))
  // Nothing is drawn until the question is there, because the form takes its starting state once,
  // on mounting.
  if (id && !question) return null
  const stored = question && {
    ...question,
    content: question.content as QuestionDraft['content'],
    solution: question.solution as QuestionDraft['solution'],
  }
  // The key remounts the form for another id, so no draft carries over from one question to the
  // next.
  return <Editing key={id} begin={stored ?? newQuestion()} onClose={onClose} />
}

function Editing({ begin, onClose }: { begin: QuestionDraft; onClose: () => void }) {
  const { workspaceId } = useExamora()
  const { locale } = useNotation()
  // Never set again, even when the query brings a newer question. It is the baseline for finding
  // what the writer changed.
  const [opened] = useState(() => shownDraft(begin, locale))
  const [draft, setDraft] = useState(opened)
  const { data: { copies, figures } = { copies: 0, figures: [] } } = useQuery(figuresOf(begin.id))
  const asked = figures.reduce((total, each) => total + each.asked, 0)
  // Weights each share by the people asked. With 10 people at 0.5 and 30 at 0.9 this is 5 + 27 =
  // 32, and 32 of 40 gives 80%, where a plain mean would say 70%. A missing share counts as 0.
  const points = figures.reduce((total, each) => total + each.asked * (each.share ?? 0), 0)
  return (
    <FormDialog
      title={begin.id ? 'Edit question' : 'New question'}
      submitLabel="Save"
      size="lg"
      className="grid-cols-1"
      description={[
        asked > 0 &&
          `${plural(asked, 'person', 'people')} were asked this, and reached ${Math.round((100 * points) / asked)}% of its points.`,
        copies > 0 && 'Tests into which it was put have a copy of their own, which stays as it is.',
      ]
        .filter(Boolean)
        .join(' ')}
      onClose={onClose}
      onSubmit={async () => {
        const problem = problemOf(draft)
        if (problem) throw new Error(problem)
        // Both drafts pass through storedDraft with the same locale, so trimming, dropped blank
        // options and number notation don't show up as changes. A new question has no id and goes
        // in whole.
        await createQuestions(
          workspaceId,
          [changedDraft(storedDraft(draft, locale), [storedDraft(opened, locale)])],
          begin.id ? 'Question saved' : 'Question added',
        )
      }}
    >
      <QuestionEditor draft={draft} onChange={setDraft} />
      <QuestionDetails draft={draft} onChange={setDraft} />
    </FormDialog>
  )
}
