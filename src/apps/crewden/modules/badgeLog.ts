/*
 * Describes the log of doors opened or refused, one record for each use of a card, with the place,
 * the method and the result.
 */
import { ScanLine } from 'lucide-react'
import { choice, defineModule, flag, long, moment, person, text } from '../records/module.ts'

/**
 * The plural is spelled out because adding an s to entry would be wrong. The time in created_at is
 * kept off the form, while the other fields are open to it.
 */
export default defineModule({
  table: 'crewden_badge_access_logs',
  noun: 'badge entry',
  plural: 'badge entries',
  icon: ScanLine,
  hint: 'Which doors were opened with which card.',
  right: 'held',
  people: ['employee_id'],
  messages: { added: 'Access log created', refused: 'Failed to log' },
  isLong: true,
  fields: [
    text('log_title', { label: 'What', required: true }),
    moment('created_at', { label: 'When', form: false }),
    person('employee_id', { required: true }),
    text('access_point', { label: 'Door' }),
    choice('access_result', 'granted denied'),
    choice('access_type', 'entry exit'),
    choice('access_point_type', 'door gate turnstile elevator'),
    choice('security_level', 'standard restricted high'),
    choice('authentication_method', 'badge_tap pin biometric mobile'),
    text('badge_number'),
    text('building'),
    text('floor'),
    flag('suspicious_activity', { label: 'Suspicious' }),
    long('notes'),
  ],
})
