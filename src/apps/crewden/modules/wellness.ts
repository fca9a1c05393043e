/*
 * Declares short check-ins on how people feel, with four scores from 1 to 5, and how their card
 * reads. Each score starts at 3, the middle of the scale.
 */
import { HeartPulse } from 'lucide-react'
import { anonymous, between, choice, defineModule, long, person, whole } from '../records/module.ts'

export default defineModule({
  table: 'crewden_wellness',
  noun: 'check-in',
  icon: HeartPulse,
  hint: 'How people are, from 1 to 5. Only they and whoever handles cases read it.',
  right: 'cases',
  people: ['employee_id'],
  messages: { added: 'Wellness check-in recorded', refused: 'Failed to submit check-in' },
  fields: [
    person('employee_id', { required: true }),
    whole('mood_score', { label: 'Mood', initial: '3', blank: 3, check: between(1, 5) }),
    whole('energy_level', { label: 'Energy', initial: '3', blank: 3, check: between(1, 5) }),
    whole('stress_level', { label: 'Stress', initial: '3', blank: 3, check: between(1, 5) }),
    whole('workload_rating', { label: 'Workload', initial: '3', blank: 3, check: between(1, 5) }),
    choice('category', 'general weekly post_leave return_to_work'),
    long('notes'),
    anonymous('is_anonymous'),
  ],
  card: {
    // The name is not looked up for an anonymous entry, so the title cannot show it.
    title: ({ is_anonymous, employee_id }, { who }) =>
      is_anonymous ? 'Anonymous' : who(employee_id),
    // Scores count from 1 and the list from 0, hence the minus one: 1 gives the first face and 5
    // the last. A missing score becomes index -1, which finds nothing, so no face is shown. The
    // range check on mood_score keeps entered values within the five faces.
    marks: ({ mood_score, needs_followup }) => [
      ['😞', '🙁', '😐', '🙂', '😄'][(mood_score ?? 0) - 1],
      needs_followup && { text: 'Follow-up', tone: 'destructive' },
    ],
    under: ({ check_in_date }, { short }) => [short(check_in_date)],
    badges: ['category'],
    text: 'notes',
    scores: (row) => [
      ['Mood', row.mood_score],
      ['Energy', row.energy_level],
      ['Stress', row.stress_level],
      ['Workload', row.workload_rating],
    ],
    // The same flag that adds the follow-up mark colours the edge, so the two appear together.
    edge: ({ needs_followup }) => needs_followup && 'destructive',
  },
})
