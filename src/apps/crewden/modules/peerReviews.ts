/*
 * Declares what one colleague writes about another. Both people are required and both are listed
 * under people: employee_id is the one written about, reviewer_id the one who writes.
 */
import { Users } from 'lucide-react'
import { choice, decimal, defineModule, flag, long, person, text } from '../records/module.ts'

/**
 * The seven ratings are optional decimals with no check of their own, so a review may rate some
 * things and leave others out. The rating in reviews.ts differs: it is a whole number held between
 * 1 and 5.
 */
export default defineModule({
  table: 'crewden_peer_reviews',
  noun: 'peer review',
  icon: Users,
  hint: 'What colleagues think of someone’s work.',
  right: 'given',
  people: ['employee_id', 'reviewer_id'],
  messages: { added: 'Peer review created', refused: 'Failed to create review' },
  fields: [
    person('employee_id', { label: 'About', required: true }),
    person('reviewer_id', { required: true }),
    choice('reviewer_relationship', 'peer manager report customer'),
    choice('review_cycle', 'annual semiannual quarterly'),
    choice('review_type', 'standard project promotion'),
    decimal('overall_rating'),
    decimal('collaboration_rating'),
    decimal('communication_rating'),
    decimal('reliability_rating'),
    decimal('technical_competence_rating'),
    decimal('initiative_rating'),
    decimal('teamwork_rating'),
    text('reviewee_role'),
    long('strengths_feedback'),
    long('improvement_feedback'),
    flag('would_work_again', { label: 'Would work with them again', initial: true }),
    flag('is_anonymous', { label: 'Anonymous' }),
    long('notes'),
  ],
})
