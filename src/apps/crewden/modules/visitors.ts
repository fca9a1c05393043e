/*
 * Declares visitors and follows them from being expected to leaving the house. Check-in and
 * check-out each stamp the current time, so the two times record when the steps were taken.
 */
import { UserRoundCheck } from 'lucide-react'
import { choice, defineModule, email, flag, long, person, text } from '../records/module.ts'

/**
 * A visit can be cancelled only while it is expected; after check-in the one step left is
 * check-out. The stamped times are not among the fields, so they are not asked for at
 * registration. employee_id is the host, not the visitor, who is plain text.
 */
export default defineModule({
  table: 'crewden_visitors',
  noun: 'visitor',
  icon: UserRoundCheck,
  hint: 'Who is expected, and who is in the house.',
  right: 'own',
  people: ['employee_id'],
  messages: { added: 'Visitor registered', refused: 'Failed to create visitor' },
  fields: [
    text('visitor_name', { required: true }),
    person('employee_id', { label: 'Host', required: true }),
    choice('visitor_type', 'guest client candidate contractor vendor'),
    choice('purpose', 'meeting interview delivery maintenance event'),
    choice('badge_type', 'visitor escort contractor'),
    email('visitor_email', { label: 'E-mail' }),
    text('visitor_company', { label: 'Company' }),
    text('visitor_title', { label: 'Job title' }),
    text('building'),
    text('floor'),
    text('room'),
    flag('nda_signed', { label: 'Has signed an NDA' }),
    flag('escort_required', { label: 'Must be accompanied' }),
    flag('wifi_access_granted', { label: 'Wi-Fi' }),
    flag('catering_required', { label: 'Catering' }),
    long('notes'),
  ],
  statuses: {
    expected: {},
    checked_in: { verb: 'Check in', from: ['expected'], stamps: { actual_check_in: 'now' } },
    checked_out: { verb: 'Check out', from: ['checked_in'], stamps: { actual_check_out: 'now' } },
    cancelled: { verb: 'Cancel', from: ['expected'] },
  },
})
