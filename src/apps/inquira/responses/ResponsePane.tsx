/*
 * Shows one response in full in a side pane, with buttons to act on it. The answers are walked
 * through by the questions of the version that was answered, and WholeAnswer picks the way each is
 * shown. Deleting goes through the shared responses records and then closes the pane, while making
 * a contact or a task is one database call that differs in the action and its messages. Who may
 * not edit can still read everything and write to the respondent.
 */
import { ListTodo, Mail, Trash2, UserPlus } from 'lucide-react'
import { callDatabase } from '#core/data/functions.ts'
import { publicLink } from '#core/data/pageSettings.ts'
import { write } from '#core/data/write.ts'
import { SidePane } from '#core/frame/SidePane.tsx'
import { drawStrokes, type Stroke } from '#core/questions/SignaturePad.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button, buttonClass } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { answerText } from '#lib/forms/answerText.ts'
import type { FormQuestion } from '#lib/forms/form.ts'
import { languageOf } from '#lib/forms/languages.ts'
import { answerable } from '#lib/forms/logic.ts'
import { answerTo } from '#lib/forms/respondentName.ts'
import { readList, readObject } from '#lib/read.ts'
import { type FormResponse, responses } from '../records/responses.ts'
import { AnswerCell } from './AnswerCell.tsx'

interface ResponsePaneProps {
  response: FormResponse
  /** As they were given to whoever answered. */
  questions: readonly FormQuestion[]
  /**
   * Governs the contact, task and delete buttons; the mail link depends on the email alone.
   */
  canEdit: boolean
  onClose: () => void
}

/** Everything that one person answered, beside the questions that they were given. */
export function ResponsePane({ response, questions, canEdit, onClose }: ResponsePaneProps) {
  const { id, respondent, email, partial, submitted_at, language } = response
  const { moment } = useNotation()
  const answers = readObject(response.answers)
  // The pane closes only after the removal has gone through: if it throws, onClose is not reached
  // and the answer stays in view. Declining the question changes nothing.
  const remove = async () => {
    const isSure = await confirm({
      title: 'Delete this answer?',
      description: 'Its files are deleted as well. This can’t be taken back.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (!isSure) return
    await responses.remove(id)
    onClose()
  }
  // Has the database make a contact or a task out of this answer. The call's result tells whether
  // something new was made, which picks between the messages made and known. The task button
  // passes no second message, so it reads the same either way.
  const make = (action: 'add_contact' | 'create_task', made: string, known = made) =>
    write({
      // The dash stands for a respondent without a name and is kept out of the title: 'Ada' gives
      // 'Answer Ada', and the dash gives 'Answer' once the trailing space is trimmed.
      run: () =>
        callDatabase('inquira_do', {
          p_response_id: id,
          p_action: action,
          p_settings: {
            title: `Answer ${respondent === '—' ? '' : respondent}`.trim(),
            description: publicLink(`/inquira/forms/${response.form_id}/responses`),
            days: 2,
          },
        }),
      changes: ['dealwright_contacts', 'workstep_tasks'],
      success: (isNew) => (isNew ? made : known),
    })
  // With neither the right to edit nor an email there is no button to show, so the foot stays
  // empty. A contact needs both, since it is offered only where an email was given.
  return (
    <SidePane
      label={`Answer of ${respondent}`}
      onClose={onClose}
      head={
        <span className="flex min-w-0 flex-1 items-center gap-2">
          <span className="truncate font-medium">{respondent}</span>
          {partial && <Badge tone="warning">Partial</Badge>}
        </span>
      }
      foot={
        (canEdit || email) && (
          <>
            {email && (
              <a
                href={`mailto:${encodeURIComponent(email)}`}
                className={buttonClass('outline', 'sm')}
              >
                <Mail aria-hidden /> Write
              </a>
            )}
            {canEdit && email && (
              <Button
                variant="outline"
                size="sm"
                onClick={() =>
                  make(
                    'add_contact',
                    'Added to the contacts in Dealwright',
                    'Already among the contacts in Dealwright',
                  )
                }
              >
                <UserPlus aria-hidden /> Contact
              </Button>
            )}
            {canEdit && (
              <Button
                variant="outline"
                size="sm"
                onClick={() => make('create_task', 'The task stands in Workstep')}
              >
                <ListTodo aria-hidden /> Task
              </Button>
            )}
            {canEdit && (
              <Button
                variant="ghost"
                size="sm"
                className="ml-auto text-destructive"
                onClick={remove}
              >
                <Trash2 aria-hidden /> Delete
              </Button>
            )}
          </>
        )
      }
    >
      <p className="text-muted-foreground text-xs">
        {moment(submitted_at)}
        {language && ` · ${languageOf(language).name}`}
      </p>
      <dl className="flex flex-col gap-4">
        {answerable(questions).map((question) => {
          // Looked up with the question as it was given to this person, so a later change to the
          // form doesn't alter what is shown here.
          const answer = answerTo(answers, question)
          return (
            <div key={question.id}>
              <dt className="text-muted-foreground text-xs">{question.title || 'Untitled'}</dt>
              <dd className="wrap-anywhere mt-0.5 whitespace-pre-line">
                <WholeAnswer answer={answer} question={question} />
              </dd>
            </div>
          )
        })}
      </dl>
    </SidePane>
  )
}

/**
 * Shows an answer uncut, unlike the table's cell. Files are the exception: they borrow AnswerCell
 * for its download button and its handling of addresses that can't be fetched.
 */
function WholeAnswer({ answer, question }: { answer: unknown; question: FormQuestion }) {
  if (question.type === 'file_upload') {
    return <AnswerCell value={answer} type={question.type} question={question} />
  }
  // A signature without strokes is not drawn as an empty box but goes on to the text below.
  if (question.type === 'signature' && readList(answer).length > 0) {
    return (
      <canvas
        aria-label="Signature"
        ref={(canvas) => {
          // React calls this with null when the canvas goes away, hence the check. The function is
          // a new one at each render, so the strokes may be drawn again on the same canvas.
          if (canvas) drawStrokes(canvas, readList(answer) as Stroke[])
        }}
        className="h-40 w-full rounded-md border bg-field"
      />
    )
  }
  // Empty text becomes a dash, so that a question left out is still listed with its title.
  return <>{answerText(answer, question) || '—'}</>
}
