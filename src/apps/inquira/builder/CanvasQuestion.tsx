/*
 * Draws one question of the canvas as a card with its number, title, description, media and
 * answer. Words are edited through InlineEdit and go to questions.change with the question's id
 * and just the field that was edited. The answer part is left to CanvasAnswer, and the parent
 * decides which card is active.
 */
import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import type { FormQuestion } from '#lib/forms/form.ts'
import { QuestionMediaView } from '../player/QuestionMediaView.tsx'
import { CanvasAnswer } from './CanvasAnswer.tsx'
import { InlineEdit } from './InlineEdit.tsx'
import type { Questions } from './useQuestions.ts'

interface CanvasQuestionProps {
  question: FormQuestion
  position: number
  questions: Questions
  isActive: boolean
  /** Added a moment ago, to be written now. */
  isNew: boolean
  /**
   * Runs on focus as well as on pointer down, so one press may call it twice. It has to bear being
   * repeated.
   */
  onSelect: () => void
  /** What the author tries out. It is kept nowhere. */
  answer: unknown
  onAnswer: (value: unknown) => void
  /**
   * Drawn only while the question is active.
   */
  settings: ReactNode
}

/** One question on the canvas: its words are written in place, and its answer can be tried out. */
export function CanvasQuestion(props: CanvasQuestionProps) {
  // All props are also passed on whole to CanvasAnswer below, which takes question, questions,
  // answer and onAnswer from them. Renaming one of these here breaks it there.
  const { question, position, questions, isActive, isNew, onSelect, settings } = props
  const { id, title, description, required, media } = question
  const { isReadOnly, change } = questions
  // The capture handlers run before those of the fields inside, so the card is selected even where
  // a child stops the event. A title can't be emptied, but a description can. Its paragraph then
  // stays as a placeholder for authors and goes for readers.
  return (
    <section
      aria-label={title || `Question ${position + 1}`}
      onFocusCapture={onSelect}
      onPointerDownCapture={onSelect}
      className={cn(
        'rounded-xl border bg-card/60 p-5 transition-colors',
        isActive ? 'border-primary' : 'border-transparent hover:border-border',
      )}
    >
      <div className="flex gap-3">
        <span className="mt-0.5 grid size-7 shrink-0 place-items-center rounded-full bg-primary-tint text-base text-primary tabular-nums">
          {position + 1}
        </span>
        <div className="min-w-0 flex-1">
          <h3
            className="inq-question-title flex gap-1.5 font-semibold text-xl"
            style={{ color: 'var(--inq-question-color)' }}
          >
            <InlineEdit
              label="Question"
              value={title}
              placeholder="Enter question title..."
              preventEmpty
              startsOpen={isNew}
              disabled={isReadOnly}
              onChange={(text) => change(id, { title: text })}
            />
            {required && <span aria-hidden>*</span>}
          </h3>
          {(description || !isReadOnly) && (
            <p className="mt-1 text-lg text-muted-foreground">
              <InlineEdit
                label="Description"
                value={description ?? ''}
                placeholder="Add description..."
                multiline
                disabled={isReadOnly}
                onChange={(text) => change(id, { description: text })}
              />
            </p>
          )}
          {media && (
            <div className="mt-3">
              <QuestionMediaView media={media} />
            </div>
          )}
        </div>
        {isActive && <div className="shrink-0">{settings}</div>}
      </div>
      <div className="inq-answer-zone mt-4 ms-10 max-sm:ms-0">
        <CanvasAnswer {...props} />
      </div>
    </section>
  )
}
