/*
 * Declares complaints about the temperature at work and takes each from submitted to resolved. The
 * investigation can be left out, because resolving is open from submitted as well as from
 * investigating.
 */
import { Thermometer } from 'lucide-react'
import { choice, decimal, defineModule, flag, long, person, text } from '../records/module.ts'

/**
 * Both temperatures are in Fahrenheit and allow negative values, since a reading below zero, such
 * as -4 °F, is a real one. complaint_number is marked form: false, so it is not asked of the
 * person complaining. No step leads out of resolved.
 */
export default defineModule({
  table: 'crewden_temperature_complaints',
  noun: 'temperature complaint',
  icon: Thermometer,
  hint: 'It is too warm or too cold.',
  right: 'cases',
  people: ['employee_id'],
  messages: { added: 'Complaint submitted', refused: 'Failed to create' },
  fields: [
    text('complaint_title', { required: true }),
    text('complaint_number', { label: 'Number', form: false }),
    person('employee_id', { required: true }),
    text('location', { required: true }),
    choice('temperature_issue', 'too_cold too_hot fluctuating draughty'),
    choice('severity', 'minor moderate severe', { initial: 'moderate' }),
    choice('impact_on_work', 'minor moderate severe', { initial: 'moderate' }),
    choice('frequency', 'once weekly daily constant', { initial: 'daily' }),
    decimal('current_temp_f', { label: 'Now, °F', allowNegative: true }),
    decimal('desired_temp_f', { label: 'Wished for, °F', allowNegative: true }),
    text('building'),
    text('floor'),
    flag('concentration_affected', { label: 'Hard to concentrate', initial: true }),
    flag('fatigue_reported', { label: 'Tiredness' }),
    flag('headaches_reported', { label: 'Headaches' }),
    long('notes'),
  ],
  statuses: {
    submitted: {},
    investigating: { verb: 'Investigate', from: ['submitted'] },
    resolved: { verb: 'Resolve', from: ['submitted', 'investigating'] },
  },
})
