/*
 * Draws the answer part of a question on the builder's canvas, where it can be both tried out and
 * worded. Two things flow out and must not be mixed up: tried answers go to onAnswer, while
 * changes to the form itself go through questions. CanvasAnswer picks the widget by type. Picture
 * and legal questions have their own tiles, option questions get an editable list, and the rest
 * use the visitors' QuestionAnswer.
 */
import { ImageIcon, Plus, X } from 'lucide-react'
import { answerTileClass } from '#core/questions/answerClass.ts'
import { cn } from '#core/ui/cn.ts'
import { added, keysOf, optionEntries, picturesOf, removed, renamed } from '#lib/forms/entries.ts'
import { type FormQuestion, optionsOf, usualContactFields } from '#lib/forms/form.ts'
import { playerWords } from '#lib/forms/playerWords.ts'
import { readList } from '#lib/read.ts'
import { mediaAddress } from '../player/formLook.ts'
import { QuestionAnswer } from '../player/QuestionAnswer.tsx'
import { InlineEdit } from './InlineEdit.tsx'
import type { Questions } from './useQuestions.ts'

interface CanvasAnswerProps {
  question: FormQuestion
  questions: Questions
  answer: unknown
  onAnswer: (value: unknown) => void
}

/**
 * For a dropdown this list stands below the widget. For the other three it replaces the widget, so
 * their options can be worded here but not chosen.
 */
const withOptionList = ['multiple_choice', 'checkbox', 'dropdown', 'ranking']
/**
 * The widget's own words are in English here, whatever language the form is written in.
 */
const words = playerWords('en')

/** The answer's widget as visitors get it, with the words in it that the author writes. */
export function CanvasAnswer(props: CanvasAnswerProps) {
  const { question, questions, answer, onAnswer } = props
  const { type, validation = {} } = question
  if (type === 'picture_choice') return <PictureTiles {...props} />
  if (type === 'legal') return <LegalChoices {...props} />
  // Types whose answer is let go by pressing it again: a rating of 4 pressed twice ends as
  // undefined. The comparison is by ===, so a type belongs here only if its answer is a plain
  // value and not a new list or object each time.
  const tried = ['scale', 'nps', 'rating', 'yes_no']
  const fields = validation.contactFields
  // True as well when contactFields is missing or empty, since the optional call then gives
  // undefined or false. The usual fields are drawn in that case, so that the question doesn't look
  // blank.
  const hasNoField = type === 'contact_info' && !fields?.some(({ visible }) => visible)
  const shown = hasNoField
    ? { ...question, validation: { ...validation, contactFields: [...usualContactFields] } }
    : ['scale', 'nps'].includes(type)
      ? // Its labels stand below, where they are written.
        { ...question, validation: { ...validation, startLabel: '', midLabel: '', endLabel: '' } }
      : type === 'dropdown'
        ? { ...question, placeholder: question.placeholder || 'Select an option...' }
        : question
  return (
    <>
      {type !== 'multiple_choice' && type !== 'checkbox' && type !== 'ranking' && (
        <QuestionAnswer
          question={shown}
          shown={shown}
          value={answer}
          other=""
          error={undefined}
          words={words}
          // A second press on what is chosen lets go of it.
          onAnswer={(value) =>
            onAnswer(tried.includes(type) && value === answer ? undefined : value)
          }
          onOther={() => {}}
          onChosen={() => {}}
          onFile={async (_, { name }) => name}
          fileNames={typeof answer === 'string' ? { [answer]: answer } : {}}
        />
      )}
      {['scale', 'nps'].includes(type) && <ScaleLabels question={question} questions={questions} />}
      {withOptionList.includes(type) && <OptionList question={question} questions={questions} />}
    </>
  )
}

type OptionsProps = Pick<CanvasAnswerProps, 'question' | 'questions'>

/**
 * Writes the three labels of a scale straight into the question's validation. Each is cut to 24
 * characters when it is committed, not while it is typed. An emptied label is accepted, since
 * these fields don't set preventEmpty, and the placeholder then shows in its place.
 */
function ScaleLabels({ question, questions }: OptionsProps) {
  const { validation = {} } = question
  return (
    <div className="mt-2 flex justify-between gap-3 text-base text-muted-foreground">
      {(['startLabel', 'midLabel', 'endLabel'] as const).map((key, i) => (
        <InlineEdit
          key={key}
          label={['Start label', 'Mid label', 'End label'][i]!}
          placeholder={['Start label', 'Mid label', 'End label'][i]}
          value={validation[key] ?? ''}
          disabled={questions.isReadOnly}
          onChange={(text) => questions.changeValidation(question, { [key]: text.slice(0, 24) })}
        />
      ))}
    </div>
  )
}

/** The options of a question, each worded in place. */
function OptionList({ question, questions }: OptionsProps) {
  const { options = [], type } = question
  // Renaming and removing go by position, not by wording, so the right option changes even while
  // two are worded alike. The last option can't be removed, because its button goes once a single
  // one is left.
  const { isReadOnly, changeOptions } = questions
  return (
    <ul className={cn('flex flex-col gap-2 text-lg', type === 'dropdown' && 'mt-3')}>
      {options.map((option, position) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two options may be called the same for a moment.
        <li key={position} className="flex items-center gap-2">
          <span
            className={cn(
              type === 'dropdown' ? 'py-0.5' : `${answerTileClass(false)} min-h-11 px-3 py-2`,
              'flex min-w-0 flex-1 gap-2',
            )}
          >
            <span className="text-muted-foreground tabular-nums">{position + 1}.</span>
            <InlineEdit
              label={`Option ${position + 1}`}
              placeholder={`Option ${position + 1}`}
              value={option}
              preventEmpty
              selectAllOnFocus
              disabled={isReadOnly}
              onChange={(text) => changeOptions(question, renamed(position, text))}
            />
          </span>
          {!isReadOnly && options.length > 1 && (
            <button
              type="button"
              aria-label={`Remove ${option}`}
              onClick={() => changeOptions(question, removed(position))}
              className="grid size-8 place-items-center rounded-md text-muted-foreground hover:bg-accent"
            >
              <X aria-hidden className="size-4" />
            </button>
          )}
        </li>
      ))}
      {!isReadOnly && (
        <li>
          <AddButton onClick={() => changeOptions(question, added(freeName('Option', options)))}>
            Add option
          </AddButton>
        </li>
      )}
    </ul>
  )
}

/** Two options of one name couldn't be told apart in the answers. */
export function freeName(noun: string, taken: readonly string[]): string {
  // Starts after the count and climbs past names in use. With 'Option 1' and 'Option 3' taken it
  // tries 3, finds it used and returns 'Option 4'. Gaps aren't filled, so 'Option 2' stays free.
  // The comparison is exact: 'option 3' wouldn't count as taken.
  let number = taken.length + 1
  while (taken.includes(`${noun} ${number}`)) number += 1
  return `${noun} ${number}`
}

const AddButton = ({ onClick, children }: { onClick: () => void; children: string }) => (
  <button
    type="button"
    onClick={onClick}
    className="flex items-center gap-1.5 rounded-md px-2 py-1 text-base text-primary hover:bg-primary-tint"
  >
    <Plus aria-hidden className="size-4" /> {children}
  </button>
)

/**
 * Shows the choices as tiles: a press on the picture tries the answer, a press on the words below
 * edits them. The two are siblings because a button can't hold another button.
 */
function PictureTiles({ question, questions, answer, onAnswer }: CanvasAnswerProps) {
  const { validation = {} } = question
  const { isReadOnly, changeOptions } = questions
  const options = optionsOf(question)
  const isMultiple = validation.multipleSelection
  // A list in both cases, so that one test serves both. Without an answer a single choice gives
  // [undefined], which equals no option.
  const chosen = isMultiple ? readList(answer) : [answer]
  // A single choice is replaced, or let go by a second press. With several allowed, pressing A on
  // ['A', 'B'] leaves ['B'], and pressing C gives ['A', 'B', 'C'], in the order of the presses and
  // not of the tiles.
  const press = (option: string) => {
    const isChosen = chosen.includes(option)
    if (!isMultiple) return onAnswer(isChosen ? undefined : option)
    onAnswer(isChosen ? chosen.filter((each) => each !== option) : [...chosen, option])
  }
  /** The two that are shown before anybody has named some become real with the first word. */
  const whole = { ...question, options: [...options] }
  // Keys and pictures come from the same copy as the tiles, so that a position means the same
  // option in each of them.
  const keys = keysOf(optionEntries(whole))
  const pictures = picturesOf(whole)
  return (
    <>
      {isMultiple && <p className="mb-2 text-base text-muted-foreground">{words.selectAll}</p>}
      <ul className="grid grid-cols-2 gap-3">
        {options.map((option, position) => {
          // Pictures are looked up by the option's key. The wording serves only where that
          // position has no key.
          const image = mediaAddress(pictures[keys[position] ?? option])
          return (
            <li
              // biome-ignore lint/suspicious/noArrayIndexKey: as above.
              key={position}
              className={cn(answerTileClass(chosen.includes(option)), 'overflow-hidden')}
            >
              <button
                type="button"
                aria-label={option}
                aria-pressed={chosen.includes(option)}
                onClick={() => press(option)}
                className="block w-full"
              >
                {image ? (
                  <img src={image} alt="" className="aspect-4/3 w-full object-cover" />
                ) : (
                  <span className="grid aspect-4/3 w-full place-items-center bg-muted text-muted-foreground">
                    <ImageIcon aria-hidden className="size-8" />
                  </span>
                )}
              </button>
              <p className="px-3 py-2">
                <InlineEdit
                  label={`Choice ${position + 1}`}
                  placeholder={`Choice ${position + 1}`}
                  value={option}
                  preventEmpty
                  selectAllOnFocus
                  disabled={isReadOnly}
                  onChange={(text) => changeOptions(whole, renamed(position, text))}
                />
              </p>
            </li>
          )
        })}
      </ul>
      {!isReadOnly && (
        <div className="mt-2">
          <AddButton onClick={() => changeOptions(whole, added(freeName('Choice', options)))}>
            Add choice
          </AddButton>
        </div>
      )}
    </>
  )
}

/**
 * The tried answer is the wording itself, compared exactly, so the text in the list is both label
 * and value. Pressing the chosen one again gives undefined.
 */
function LegalChoices({ answer, onAnswer }: CanvasAnswerProps) {
  return (
    <div className="flex flex-wrap gap-3">
      {['I accept', 'I don’t accept'].map((text) => (
        <button
          key={text}
          type="button"
          aria-pressed={answer === text}
          onClick={() => onAnswer(answer === text ? undefined : text)}
          className={cn(answerTileClass(answer === text), 'min-h-11 px-4')}
        >
          {text}
        </button>
      ))}
    </div>
  )
}
