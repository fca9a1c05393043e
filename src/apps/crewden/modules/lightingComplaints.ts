/*
 * Describes complaints about light at a workplace, from submitted to resolved. The investigation
 * may be skipped, and no step leads out of resolved.
 */
import { Sun } from 'lucide-react'
import { choice, defineModule, flag, long, person, text, whole } from '../records/module.ts'

/**
 * Severity and impact on work use the same three words but are separate columns, and both start at
 * moderate. Tired eyes starts as true, unlike the other two flags, so it has to be turned off
 * where it doesn't apply. The lux values name no number for a blank.
 */
export default defineModule({
  table: 'crewden_lighting_complaints',
  noun: 'lighting complaint',
  icon: Sun,
  hint: 'It is too dark, too bright, or flickers.',
  right: 'cases',
  people: ['employee_id'],
  messages: { added: 'Complaint submitted', refused: 'Failed to create' },
  fields: [
    text('complaint_title', { required: true }),
    text('complaint_number', { label: 'Number', form: false }),
    person('employee_id', { required: true }),
    text('location', { required: true }),
    choice('lighting_issue', 'too_dim too_bright flickering glare broken'),
    choice('severity', 'minor moderate severe', { initial: 'moderate' }),
    choice('light_type', 'led fluorescent halogen natural'),
    choice('fixture_type', 'ceiling desk wall floor'),
    choice('impact_on_work', 'minor moderate severe', { initial: 'moderate' }),
    whole('current_lux_level', { label: 'Now, lux' }),
    whole('desired_lux_level', { label: 'Wished for, lux' }),
    text('building'),
    text('floor'),
    flag('eye_strain_reported', { label: 'Tired eyes', initial: true }),
    flag('headaches_reported', { label: 'Headaches' }),
    flag('screen_visibility_issues', { label: 'Screen hard to read' }),
    long('notes'),
  ],
  statuses: {
    submitted: {},
    investigating: { verb: 'Investigate', from: ['submitted'] },
    resolved: { verb: 'Resolve', from: ['submitted', 'investigating'] },
  },
})
