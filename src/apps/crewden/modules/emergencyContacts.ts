/*
 * Describes whom to call when something happens to an employee, how to reach them and what they
 * may decide.
 */
import { Phone } from 'lucide-react'
import { choice, defineModule, email, flag, long, person, text } from '../records/module.ts'

/**
 * The contact is entered as plain text, so it needn't be an employee, while employee_id names the
 * person they stand for. The blood type belongs to that employee, not to the contact. Each new
 * contact starts as one to call first, so further ones need the flag cleared.
 */
export default defineModule({
  table: 'crewden_emergency_contacts',
  noun: 'emergency contact',
  icon: Phone,
  hint: 'Whom to call. Only the person and whoever handles cases read it.',
  right: 'cases',
  people: ['employee_id'],
  messages: { added: 'Emergency contact added', refused: 'Failed to create' },
  fields: [
    text('contact_name', { required: true }),
    person('employee_id', { required: true }),
    text('entry_title', { label: 'In which case', required: true }),
    choice('contact_relationship', 'spouse parent child sibling friend other', {
      label: 'Relationship',
    }),
    text('contact_phone_primary', { label: 'Phone' }),
    email('contact_email', { label: 'E-mail' }),
    text('contact_city', { label: 'City' }),
    choice(
      'employee_blood_type',
      'unknown a_positive a_negative b_positive b_negative ab_positive ab_negative o_positive o_negative',
      { label: 'Blood type' },
    ),
    flag('is_primary_contact', { label: 'Call them first', initial: true }),
    flag('is_medical_proxy', { label: 'May decide for them' }),
    flag('knows_cpr', { label: 'Knows first aid' }),
    long('notes'),
  ],
})
