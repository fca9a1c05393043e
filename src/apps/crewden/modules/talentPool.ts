/*
 * Declares a pool of outside candidates, with where they work now and what they might be hired
 * for.
 */
import { Telescope } from 'lucide-react'
import { choice, decimal, defineModule, email, flag, long, text } from '../records/module.ts'

/**
 * Candidates are not employees, so the name is a text field and the people list is empty. Only the
 * name is required; a contact can be noted before an address or target role is known. The level
 * starts at 'mid'.
 */
export default defineModule({
  table: 'crewden_talent_pool',
  noun: 'candidate',
  icon: Telescope,
  hint: 'People from outside whom you would like to hire one day.',
  right: 'hr',
  people: [],
  messages: { added: 'Candidate added to talent pool', refused: 'Failed to add candidate' },
  fields: [
    text('candidate_name', { required: true }),
    choice('source', 'direct referral event agency alumni'),
    choice('target_level', 'junior mid senior lead executive', { initial: 'mid' }),
    choice('remote_preference', 'flexible remote hybrid on_site'),
    email('candidate_email'),
    text('candidate_phone'),
    text('current_company'),
    text('current_title'),
    text('current_location'),
    text('target_role'),
    text('target_department'),
    decimal('experience_years', { label: 'Years of experience' }),
    flag('willing_to_relocate', { label: 'Would move' }),
    long('notes'),
  ],
})
