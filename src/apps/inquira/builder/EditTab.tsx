/*
 * Puts the builder together: a list of questions, the canvas on which they are written, and a pane
 * for the settings of one. All of them share the id of the active question, and changes to the
 * form go through the one useQuestions object. Without update, the buttons for adding and for
 * settings are left out. Tried answers and the selection live only in this component and are gone
 * when it is unmounted.
 */
import { FileQuestion, ListOrdered, SlidersHorizontal } from 'lucide-react'
import { useState } from 'react'
import { SidePane } from '#core/frame/SidePane.tsx'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { readTheme } from '#lib/forms/form.ts'
import { typeLabel } from '#lib/forms/questionTypes.ts'
import type { FormTabProps } from '../form/allTabs.ts'
import { TypeTile } from '../parts/TypeTile.tsx'
import { formLook } from '../player/formLook.ts'
import { AddQuestion } from './AddQuestion.tsx'
import { CanvasQuestion } from './CanvasQuestion.tsx'
import { QuestionList } from './QuestionList.tsx'
import { QuestionSettings } from './QuestionSettings.tsx'
import { useQuestions } from './useQuestions.ts'

/** The questions as visitors will see them, each written where it stands. */
export default function EditTab({ form, update }: FormTabProps) {
  const questions = useQuestions(form, update)
  const [active, setActive] = useState<string>()
  // Keeps the id of the latest addition until the next one. That does no harm, since InlineEdit
  // looks at startsOpen only when it first appears, and so the title doesn't open again.
  const [added, setAdded] = useState<string>()
  const [isOpen, setOpen] = useState(false)
  // Kept by question id and not by position, so a tried answer stays with its question when the
  // order changes.
  const [answers, setAnswers] = useState<Record<string, unknown>>({})
  // Looked up anew at each drawing, so the pane shows current values. If the active question is
  // removed, this is undefined and the pane goes, but isOpen stays true: selecting another
  // question brings the pane back. Its key makes QuestionSettings start afresh for each question.
  const chosen = questions.questions.find(({ id }) => id === active)
  // The class and style go on the canvas alone, so the form's theme doesn't colour the list or the
  // pane around it.
  const look = formLook(readTheme(form.theme))

  // For questions that are already drawn, so it can scroll at once. 'nearest' moves the canvas
  // only as far as needed, and not at all if the question is in full view. An undefined id clears
  // the selection and finds no element.
  const select = (id: string | undefined) => {
    setActive(id)
    document.getElementById(`question-${id}`)?.scrollIntoView({ block: 'nearest' })
  }
  const add = (type: string) => {
    // The id is known before the question is drawn. It has to reach setAdded no later than the
    // drawing that first shows the question, or its title would appear closed. The active id goes
    // along as it was before this addition.
    const id = questions.add(type, active)
    setActive(id)
    setAdded(id)
    // It stands there after the next drawing.
    setTimeout(() => document.getElementById(`question-${id}`)?.scrollIntoView({ block: 'center' }))
  }
  // One element placed twice: in the side column when the view is wide, and in the popover when it
  // is narrow. Both follow the same active id.
  const list = <QuestionList questions={questions} active={active} onSelect={select} />

  return (
    <div className="flex min-h-0 flex-1">
      <nav
        aria-label="Questions"
        className="flex w-68 shrink-0 flex-col border-r @max-3xl/view:hidden"
      >
        <div className="min-h-0 flex-1 overflow-y-auto p-2">{list}</div>
        {update && (
          <div className="border-t p-2">
            <AddQuestion onAdd={add} />
          </div>
        )}
      </nav>
      <div className="flex min-w-0 flex-1 flex-col">
        <div className="hidden shrink-0 items-center gap-2 border-b px-4 py-2 @max-3xl/view:flex">
          <Popover
            trigger={
              <Button variant="outline" size="sm">
                <ListOrdered aria-hidden /> All questions
              </Button>
            }
            className="max-h-96 w-72 overflow-y-auto p-2"
          >
            {list}
          </Popover>
          {update && (
            <AddQuestion
              onAdd={add}
              trigger={
                <Button variant="outline" size="sm">
                  Add question
                </Button>
              }
            />
          )}
        </div>
        <div className="relative min-h-0 flex-1 overflow-y-auto">
          {questions.questions.length === 0 ? (
            <EmptyState
              icon={FileQuestion}
              title="No questions yet"
              description="Each one is shown by itself, in this order."
              actionLabel={update && 'Ask for a text'}
              onAction={() => add('short_text')}
              secondaryAction={
                update && { label: 'Begin with a welcome', onClick: () => add('welcome') }
              }
              className="my-10"
            />
          ) : (
            <div
              className={`${look.className} @container/form min-h-full bg-background text-foreground`}
              style={look.style}
            >
              <ol className="mx-auto flex max-w-2xl flex-col gap-4 px-5 py-6">
                {questions.questions.map((question, position) => (
                  <li key={question.id} id={`question-${question.id}`}>
                    <CanvasQuestion
                      question={question}
                      position={position}
                      questions={questions}
                      isActive={question.id === active}
                      isNew={question.id === added}
                      onSelect={() => setActive(question.id)}
                      answer={answers[question.id]}
                      onAnswer={(value) => setAnswers({ ...answers, [question.id]: value })}
                      settings={
                        update && (
                          <Button
                            variant="outline"
                            size="sm"
                            onClick={() => {
                              // The pane needs a chosen question as well as the open flag, so both
                              // are set here rather than relying on the card having been selected
                              // by the press.
                              setActive(question.id)
                              setOpen(true)
                            }}
                          >
                            <SlidersHorizontal aria-hidden /> Settings
                          </Button>
                        )
                      }
                    />
                  </li>
                ))}
              </ol>
            </div>
          )}
        </div>
      </div>
      {isOpen && chosen && update && (
        <SidePane
          label="Settings of the question"
          onClose={() => setOpen(false)}
          head={
            <span className="flex min-w-0 flex-1 items-center gap-2 font-medium">
              <TypeTile type={chosen.type} />
              <span className="truncate">{typeLabel(chosen.type)}</span>
            </span>
          }
        >
          <QuestionSettings key={chosen.id} question={chosen} questions={questions} />
        </SidePane>
      )}
    </div>
  )
}
