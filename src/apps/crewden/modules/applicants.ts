/*
 * Describes the people who applied, with their contact details and the source they came through.
 */
import { UserSearch } from 'lucide-react'
import { choice, defineModule, email, text } from '../records/module.ts'

/**
 * Options in a choice string are split by spaces, so one of several words needs underscores, as in
 * job_board.
 */
export default defineModule({
  table: 'crewden_applicants',
  noun: 'applicant',
  icon: UserSearch,
  hint: 'Everyone who applied for a position.',
  right: 'hr',
  people: ['employee_id'],
  messages: { added: 'Applicant added', refused: 'Failed to add applicant' },
  fields: [
    text('first_name', { required: true }),
    text('last_name', { required: true }),
    email('email'),
    text('phone'),
    choice('source', 'direct referral job_board agency social career_page event'),
  ],
})
