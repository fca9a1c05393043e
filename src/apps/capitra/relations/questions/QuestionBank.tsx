/*
 * Lists the question register in groups by category, each heading with a count of what is
 * answered. Whether a question has an answer also decides the weight of its head and whether its
 * body shows anything, so `answer` drives all three.
 */
import { Star } from 'lucide-react'
import { GroupHeading } from '../../parts/GroupHeading.tsx'
import { groupsBy } from '../../parts/groupsBy.ts'
import { OpenEntries } from '../../parts/OpenEntries.tsx'
import { useBeginWith } from '../../parts/useBeginWith.ts'
import { usualQuestions } from './guidance.ts'
import { QUESTION_CATEGORIES, QUESTION_FREQUENCY, questions } from './questions.ts'

/** What investors ask, with one answer for the whole team. */
export default function QuestionBank() {
  // An answer of '' counts as open, like a missing one: five rows with two filled answers read "2
  // of 5 answered".
  return (
    <OpenEntries
      register={questions}
      offer={useBeginWith(questions, usualQuestions)}
      groups={groupsBy(QUESTION_CATEGORIES, 'category', ({ label }, rows) => (
        <GroupHeading
          aside={`${rows.filter(({ answer }) => answer).length} of ${rows.length} answered`}
        >
          {label}
        </GroupHeading>
      ))}
      head={({ question, frequency, answer }) => (
        <span className="flex items-center gap-3">
          <span
            className={answer ? 'min-w-0 flex-1 truncate' : 'min-w-0 flex-1 truncate font-normal'}
          >
            {question}
          </span>
          <Stars frequency={frequency} />
        </span>
      )}
      body={({ answer }) => answer && <p className="whitespace-pre-line">{answer}</p>}
    />
  )
}

function Stars({ frequency }: { frequency: string }) {
  // The record holds frequency as a plain string, so the cast checks nothing. A key that the table
  // lacks falls back to common, which is two stars.
  const { label, stars } =
    QUESTION_FREQUENCY[frequency as keyof typeof QUESTION_FREQUENCY] ?? QUESTION_FREQUENCY.common
  // The stars are hidden from screen readers, so the label on the span is what they read.
  return (
    <span role="img" aria-label={label} title={label} className="flex text-warning">
      {Array.from({ length: stars }, (_, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they are all the same.
        <Star key={i} aria-hidden className="size-3.5 fill-current" />
      ))}
    </span>
  )
}
