/*
 * Declares the suggestion box and the path of a suggestion from being sent in to being carried
 * out. A review can be skipped, since accepting and declining both start from submitted as well as
 * under_review.
 */
import { MessageSquarePlus } from 'lucide-react'
import { anonymous, choice, defineModule, long, money, person, text } from '../records/module.ts'

/**
 * Only an accepted suggestion can become implemented, and no step leads out of declined.
 * submitted_by is not required, unlike title and description.
 */
export default defineModule({
  table: 'crewden_suggestions',
  noun: 'suggestion',
  icon: MessageSquarePlus,
  hint: 'What could be better here.',
  right: 'asked',
  people: ['submitted_by'],
  messages: { added: 'Suggestion submitted', refused: 'Failed to submit suggestion' },
  fields: [
    text('title', { required: true }),
    long('description', { required: true }),
    person('submitted_by', { label: 'From' }),
    choice('category', 'general process product workplace culture cost_saving'),
    choice('expected_impact', 'low medium high', { initial: 'medium' }),
    choice('effort_estimate', 'low medium high', { initial: 'medium' }),
    money('estimated_savings'),
    anonymous('is_anonymous'),
    long('notes'),
  ],
  statuses: {
    submitted: {},
    under_review: { verb: 'Review', from: ['submitted'] },
    accepted: { verb: 'Accept', from: ['submitted', 'under_review'] },
    declined: { verb: 'Decline', from: ['submitted', 'under_review'] },
    implemented: { verb: 'Done', from: ['accepted'] },
  },
})
