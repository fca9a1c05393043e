/*
 * Describes complaints about the air as data, from the place and kind of trouble to its effect on
 * the person in employee_id. The right 'cases' keeps them from colleagues, and from HR staff who
 * don't handle cases.
 */
import { Wind } from 'lucide-react'
import { choice, defineModule, flag, long, person, text } from '../records/module.ts'

/**
 * A complaint can be resolved straight from submitted or after an investigation, and no step leads
 * back. Its number isn't part of the form.
 */
export default defineModule({
  table: 'crewden_air_quality_complaints',
  noun: 'air complaint',
  icon: Wind,
  hint: 'The air is stuffy, smells or hurts.',
  right: 'cases',
  people: ['employee_id'],
  messages: { added: 'Air quality complaint submitted', refused: 'Failed to create' },
  fields: [
    text('complaint_title', { required: true }),
    text('complaint_number', { label: 'Number', form: false }),
    person('employee_id', { required: true }),
    text('location', { required: true }),
    choice('air_issue', 'stuffy odor dust mold smoke chemical'),
    choice('severity', 'minor moderate severe', { initial: 'moderate' }),
    choice('ventilation_type', 'central_hvac window fan none'),
    choice('impact_on_work', 'minor moderate severe', { initial: 'moderate' }),
    text('building'),
    text('floor'),
    flag('breathing_difficulty', { label: 'Hard to breathe' }),
    flag('headaches'),
    flag('has_asthma', { label: 'Has asthma' }),
    long('notes'),
  ],
  statuses: {
    submitted: {},
    investigating: { verb: 'Investigate', from: ['submitted'] },
    resolved: { verb: 'Resolve', from: ['submitted', 'investigating'] },
  },
})
