/*
 * Declares surveys of the mood in the company, with a card that shows three scores. The scores are
 * marked for the change form only, so a survey is created first and gets its results later. No
 * person is attached to it.
 */
import { Smile } from 'lucide-react'
import { localToday } from '#lib/day.ts'
import { choice, day, decimal, defineModule, flag, long, text } from '../records/module.ts'

export default defineModule({
  table: 'crewden_workforce_sentiment',
  noun: 'sentiment survey',
  icon: Smile,
  hint: 'The mood in the company, from 0 to 100.',
  right: 'hr',
  people: [],
  messages: { added: 'Sentiment survey created', refused: 'Failed to create survey' },
  fields: [
    text('survey_name', { required: true }),
    choice('survey_type', 'pulse annual event'),
    day('start_date', { initial: localToday }),
    choice('target_audience', 'all_employees department new_hires'),
    text('period'),
    text('department_filter', { label: 'Department' }),
    decimal('overall_score', { form: 'change' }),
    decimal('happiness_score', { form: 'change' }),
    decimal('stress_score', { form: 'change' }),
    long('description'),
    flag('anonymous', { initial: true }),
    long('notes'),
  ],
  card: {
    title: ({ survey_name }) => survey_name,
    // Here day is the formatter from the second argument, not the imported field builder. The
    // department and the period go in as they are, empty or not.
    under: ({ start_date, department_filter, period }, { day }) => [
      day(start_date),
      department_filter,
      period,
    ],
    badges: ['survey_type'],
    text: 'description',
    // Each pair is a label and its value. Stress stands beside the other two unchanged, although
    // there a high number is the bad one.
    scores: (row) => [
      ['Overall', row.overall_score],
      ['Happiness', row.happiness_score],
      ['Stress', row.stress_score],
    ],
  },
})
