/*
 * Declares the candidates whom employees recommend, and the steps each goes through. A referral is
 * submitted, then reviewed, and only from review can it become hired. It can be declined before or
 * during review, but not once hired.
 */
import { UserPlus } from 'lucide-react'
import { choice, defineModule, email, long, money, person, text, whole } from '../records/module.ts'

/**
 * Candidate, referrer and position are required, while every way to reach the candidate is
 * optional. The bonus carries byHr, unlike the other fields, and has 0 as its blank.
 */
export default defineModule({
  table: 'crewden_referrals',
  noun: 'referral',
  icon: UserPlus,
  hint: 'Candidates whom people here know. Those who applied are in Recruiting.',
  right: 'asked',
  people: ['referred_by'],
  messages: { added: 'Referral submitted', refused: 'Failed to create referral' },
  fields: [
    text('candidate_name', { required: true }),
    person('referred_by', { required: true }),
    text('position', { required: true }),
    email('candidate_email'),
    text('candidate_phone'),
    text('department'),
    choice('referral_source', 'internal external alumni event'),
    choice('relationship', 'colleague friend family acquaintance former_manager'),
    text('candidate_linkedin', { label: 'Profile address' }),
    whole('years_experience', { initial: '0', blank: 0 }),
    text('current_company'),
    text('candidate_current_role'),
    money('referral_bonus', { blank: 0, byHr: true }),
    long('notes'),
  ],
  statuses: {
    submitted: {},
    in_review: { verb: 'Review', from: ['submitted'] },
    hired: { verb: 'Hired', from: ['in_review'] },
    declined: { verb: 'Decline', from: ['submitted', 'in_review'] },
  },
})
