/*
 * Describes noise complaints, which follow the same steps as lighting complaints: submitted, then
 * resolved with or without an investigation.
 */
import { Volume2 } from 'lucide-react'
import { choice, defineModule, flag, long, person, text } from '../records/module.ts'

/**
 * The location is required, while building, floor and zone narrow it down if wanted. A new
 * complaint starts as moderate, daily and hard to concentrate, so those values are stored unless
 * someone changes them. complaint_number is declared with form set to false.
 */
export default defineModule({
  table: 'crewden_noise_complaints',
  noun: 'noise complaint',
  icon: Volume2,
  hint: 'It is too loud.',
  right: 'cases',
  people: ['employee_id'],
  messages: { added: 'Complaint submitted', refused: 'Failed to create' },
  fields: [
    text('complaint_title', { required: true }),
    text('complaint_number', { label: 'Number', form: false }),
    person('employee_id', { required: true }),
    text('location', { required: true }),
    choice('noise_type', 'conversation phone_calls construction equipment music traffic'),
    choice('noise_level', 'low moderate high extreme', { initial: 'moderate' }),
    choice('frequency', 'once weekly daily constant', { initial: 'daily' }),
    choice('impact_on_work', 'minor moderate severe', { initial: 'moderate' }),
    long('complaint_description'),
    text('building'),
    text('floor'),
    text('zone'),
    flag('concentration_affected', { label: 'Hard to concentrate', initial: true }),
    flag('stress_level_increase', { label: 'More stress' }),
    flag('headaches_reported', { label: 'Headaches' }),
    long('notes'),
  ],
  statuses: {
    submitted: {},
    investigating: { verb: 'Investigate', from: ['submitted'] },
    resolved: { verb: 'Resolve', from: ['submitted', 'investigating'] },
  },
})
