/*
 * Declares the reviews that managers write of a period. Each moves one way, from draft to
 * submitted to completed, and no verb leads back to an earlier step.
 */
import { Star } from 'lucide-react'
import { between, defineModule, long, person, text, whole } from '../records/module.ts'

/**
 * The rating starts at 3 and has 3 as its blank, both inside the range that its check allows.
 * Change the range and these two must still fit it.
 */
export default defineModule({
  table: 'crewden_reviews',
  noun: 'review',
  icon: Star,
  hint: 'What a manager says of a period. Opinions of colleagues are peer reviews, and a scored catalogue of abilities is an assessment.',
  right: 'given',
  people: ['employee_id', 'reviewer_id'],
  messages: { added: 'Review created', refused: 'Failed to create review' },
  fields: [
    person('employee_id', { label: 'About', required: true }),
    person('reviewer_id', { label: 'Written by' }),
    text('review_period'),
    whole('rating', { label: 'Rating, 1 to 5', initial: '3', blank: 3, check: between(1, 5) }),
    long('strengths'),
    long('improvements'),
    long('goals'),
  ],
  statuses: {
    draft: {},
    submitted: { verb: 'Share with them', from: ['draft'] },
    completed: { verb: 'Complete', from: ['submitted'] },
  },
})
