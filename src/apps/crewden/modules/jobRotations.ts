/*
 * Describes job rotations, from a plan through the actual period to completion. Starting and
 * completing stamp today's date into actual_start_date and actual_end_date, which aren't among the
 * fields here.
 */
import { RefreshCw } from 'lucide-react'
import { choice, day, defineModule, flag, long, person, text, whole } from '../records/module.ts'

/**
 * The planned start is a separate column that no step overwrites, so plan and reality can be
 * compared later. Cancelling works before or during the rotation and stamps no end date.
 */
export default defineModule({
  table: 'crewden_job_rotations',
  noun: 'job rotation',
  icon: RefreshCw,
  hint: 'Someone tries another job for a while.',
  right: 'held',
  people: ['employee_id'],
  messages: { added: 'Job rotation created', refused: 'Failed to create rotation' },
  fields: [
    text('target_role', { required: true }),
    person('employee_id', { required: true }),
    choice('rotation_type', 'lateral upward cross_functional'),
    choice('rotation_reason', 'development coverage interest'),
    whole('duration_weeks', { label: 'Weeks' }),
    day('planned_start_date', { label: 'Planned start' }),
    text('emp_current_role', { label: 'Current role' }),
    text('target_department'),
    text('target_manager'),
    text('mentor_name'),
    long('objectives'),
    long('skills_to_develop'),
    flag('is_permanent', { label: 'For good' }),
    long('notes'),
  ],
  statuses: {
    planned: {},
    in_progress: { verb: 'Start', from: ['planned'], stamps: { actual_start_date: 'today' } },
    completed: { verb: 'Complete', from: ['in_progress'], stamps: { actual_end_date: 'today' } },
    cancelled: { verb: 'Cancel', from: ['planned', 'in_progress'] },
  },
})
