/*
 * Describes feedback from one person about another, with an overall rating, written remarks and
 * ratings by competency.
 */
import { MessagesSquare } from 'lucide-react'
import { ratingsInput } from '../parts/dataInputs.tsx'
import {
  anonymous,
  between,
  choice,
  data,
  defineModule,
  long,
  person,
  text,
  whole,
} from '../records/module.ts'

/**
 * Both the subject and the reviewer are listed under people, but only the subject is required.
 * Submitted is the single status, so feedback has no further steps. The plural repeats the noun
 * because feedback has no plural form of its own.
 */
export default defineModule({
  table: 'crewden_feedback',
  noun: 'feedback',
  plural: 'feedback',
  icon: MessagesSquare,
  hint: 'What one person tells another, at any time.',
  right: 'given',
  people: ['subject_employee_id', 'reviewer_employee_id'],
  messages: { added: 'Feedback submitted', refused: 'Failed to submit feedback' },
  fields: [
    person('subject_employee_id', { label: 'About', required: true }),
    person('reviewer_employee_id', { label: 'From' }),
    choice('feedback_type', 'peer manager upward self customer'),
    text('review_cycle'),
    whole('overall_rating', {
      label: 'Rating, 1 to 5',
      initial: '3',
      blank: 3,
      check: between(1, 5),
    }),
    long('strengths'),
    long('areas_for_improvement'),
    long('comments'),
    anonymous('is_anonymous'),
    data('competency_ratings', {
      input: ratingsInput(['Quality', 'Communication', 'Teamwork', 'Initiative', 'Reliability']),
    }),
  ],
  statuses: {
    submitted: {},
  },
})
