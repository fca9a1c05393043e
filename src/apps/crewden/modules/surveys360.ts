/*
 * Declares rounds of feedback on one employee, with the scale, the dates and who takes part.
 */
import { Orbit } from 'lucide-react'
import { choice, day, defineModule, flag, long, person, text } from '../records/module.ts'

/**
 * employee_id is the person the feedback is about, not someone who answers, hence its label.
 * Anonymity and the self-assessment both start switched on, so whoever sets up a round has to turn
 * them off on purpose.
 */
export default defineModule({
  table: 'crewden_surveys_360',
  noun: '360° survey',
  icon: Orbit,
  hint: 'Rounds in which many people give feedback on one.',
  right: 'hr',
  people: ['employee_id'],
  messages: { added: '360 Survey created', refused: 'Failed to create' },
  fields: [
    text('survey_name', { required: true }),
    person('employee_id', { label: 'About', required: true }),
    choice('survey_type', 'full_360 upward peer self'),
    choice('review_cycle', 'annual semiannual quarterly'),
    choice('rating_scale', '1_5 1_7 1_10'),
    day('launch_date'),
    day('due_date'),
    text('subject_role'),
    text('subject_manager'),
    text('review_period'),
    flag('is_anonymous', { label: 'Anonymous', initial: true }),
    flag('include_self_assessment', { label: 'They answer too', initial: true }),
    long('notes'),
  ],
})
