/*
 * Picks the right control for a question and translates between what the control works with and
 * the answer that is kept. The kind of the question decides: choices and rankings are lists of
 * option ids, a scale is a number, a matrix is an object by option id, a typed number is its text
 * with the locale, and anything else is plain text. The answer comes in as unknown and is read
 * with care in each branch, so a missing one or one of another shape shows as unanswered.
 */
import { useState } from 'react'
import { answerFieldClass } from '#core/questions/answerClass.ts'
import { ChoiceList } from '#core/questions/ChoiceList.tsx'
import { MatrixChoice } from '#core/questions/MatrixChoice.tsx'
import { PointScale } from '#core/questions/PointScale.tsx'
import { RankingList } from '#core/questions/RankingList.tsx'
import { cn } from '#core/ui/cn.ts'
import { useDraft } from '#core/ui/useDraft.ts'
import { readTypedNumber, writeNumber } from '#lib/numericText.ts'
import { isObject, readList, readObject, readText } from '#lib/read.ts'
import type { PaperQuestion } from './paper.ts'

interface QuestionAnswerProps {
  question: PaperQuestion
  answer: unknown
  /**
   * Gets the whole new answer each time, not just the part that changed.
   */
  onAnswer: (answer: unknown) => void
}

/** The way in which a question is answered. */
export function QuestionAnswer({ question, answer, onAnswer }: QuestionAnswerProps) {
  const { kind, content, options, isMultiple } = question
  const label = content.text
  if (kind === 'choice') {
    // Ids are compared as text, so ids that were kept as numbers still match.
    const chosen = readList(answer).map(String)
    return (
      <>
        {isMultiple && <Hint>Choose all that are right.</Hint>}
        <ChoiceList
          label={label}
          choices={options}
          chosen={chosen}
          isMultiple={isMultiple}
          onToggle={(id) => {
            // A single choice replaces the list, so choosing b after a gives [b]. With several
            // allowed, the id is taken out if it is there and added if not: [a, b] becomes [a]
            // when b is toggled.
            if (!isMultiple) onAnswer([id])
            else onAnswer(chosen.includes(id) ? chosen.filter((c) => c !== id) : [...chosen, id])
          }}
        />
      </>
    )
  }
  if (kind === 'scale') {
    return (
      <PointScale
        label={label}
        points={[1, 2, 3, 4, 5]}
        value={typeof answer === 'number' ? answer : undefined}
        onChoose={onAnswer}
        ends={[content.low ?? 'Strongly disagree', '', content.high ?? 'Strongly agree']}
      />
    )
  }
  if (kind === 'ranking') {
    const order = readList(answer).map(String)
    // Ids that belong to no option of this question fall out here.
    const ranked = order.flatMap((id) => options.find((option) => option.id === id) ?? [])
    // Only an order that holds as many entries as there are options counts as ranked. Anything
    // shorter shows the options as the paper gives them, with the hint that this is still
    // unanswered.
    const isTouched = ranked.length === options.length
    return (
      <>
        <Hint>
          {isTouched ? 'Drag to reorder' : 'Drag to reorder. Untouched, it counts as unanswered.'}
        </Hint>
        <RankingList label={label} choices={isTouched ? ranked : options} onReorder={onAnswer} />
      </>
    )
  }
  if (kind === 'matrix') {
    const given = readObject(answer)
    // The control knows rows by their place, the answer by option id. For the options p and q, the
    // answer { q: 2 } becomes { 1: 2 } here, and onChange turns it back. Keeping ids means that an
    // answer doesn't depend on the order of the rows.
    const places = options.flatMap(({ id }, place) => (id in given ? [[place, given[id]]] : []))
    return (
      <MatrixChoice
        label={label}
        rows={options.map((option) => option.label)}
        columns={content.columns ?? []}
        value={Object.fromEntries(places)}
        onChange={(value) =>
          onAnswer(
            Object.fromEntries(
              Object.entries(value).map(([place, column]) => [options[Number(place)]!.id, column]),
            ),
          )
        }
      />
    )
  }
  return kind === 'number' ? (
    <NumberAnswer label={label} answer={answer} onAnswer={onAnswer} />
  ) : (
    <WrittenAnswer question={question} answer={answer} onAnswer={onAnswer} />
  )
}

const Hint = ({ children }: { children: string }) => (
  <p className="mb-3 text-base text-muted-foreground">{children}</p>
)

type TypedProps = Omit<QuestionAnswerProps, 'question'>

/**
 * Keeps what was typed rather than the number read from it, so half-written text isn't changed
 * under the writer's hands. The reading here serves only the messages below the field.
 */
function NumberAnswer({ label, answer, onAnswer }: TypedProps & { label: string }) {
  // Goes along with the text in the answer, because the same signs can mean different numbers in
  // different languages.
  const locale = navigator.language
  const draft = useDraft(isObject(answer) ? readText(answer.text, '') : '', (text) =>
    onAnswer({ text, locale }),
  )
  // Decimals and negative numbers are allowed. A problem is shown but doesn't hold the text back
  // from being kept.
  const { number, problem } = readTypedNumber(draft.value, locale, {
    decimals: true,
    negative: true,
  })
  // "3.142" are three thousand to some, and little more than three to others.
  const counted = writeNumber(number, locale, { grouped: false })
  // The reading is shown only where it differs from what was typed, so a plain "12" that is
  // written back as "12" gets no remark.
  return (
    <>
      <input
        aria-label={label}
        aria-invalid={problem ? true : undefined}
        inputMode="decimal"
        maxLength={100}
        {...draft}
        className={cn(answerFieldClass, 'h-14 max-w-72 tabular-nums')}
      />
      {problem ? (
        <p role="status" className="mt-2 text-base text-destructive">
          {problem}
        </p>
      ) : (
        counted !== draft.value.trim() && (
          <p role="status" className="mt-2 text-base text-muted-foreground">
            Counts as {counted}
          </p>
        )
      )}
    </>
  )
}

function WrittenAnswer({ question, answer, onAnswer }: QuestionAnswerProps) {
  const { content, type } = question
  const isCode = type === 'code'
  const draft = useDraft(readText(answer, ''), (text) => onAnswer(text), { within: 5000 })
  // What stands there at first is nobody's answer.
  const [isBegun, setBegun] = useState(draft.value !== '')
  return (
    <>
      {content.examples?.map((example) => (
        <pre
          key={`${example.input} ${example.expected_output}`}
          className="mb-3 overflow-x-auto rounded-lg bg-muted p-3 text-base"
        >
          {`${example.input} → ${example.expected_output}`}
        </pre>
      ))}
      <textarea
        aria-label={content.text}
        rows={isCode ? 16 : 9}
        maxLength={50_000}
        spellCheck={!isCode}
        dir={isCode ? 'ltr' : 'auto'}
        autoCapitalize={isCode ? 'off' : undefined}
        {...draft}
        value={isBegun ? draft.value : (content.starter_code ?? draft.value)}
        onChange={(event) => {
          // From the first change on the field shows the draft. Somebody who deletes all the
          // starter code then sees an empty field, and not the starter code again.
          setBegun(true)
          draft.onChange(event)
        }}
        className={cn(answerFieldClass, 'resize-y py-3', isCode && 'font-mono text-base')}
      />
    </>
  )
}
