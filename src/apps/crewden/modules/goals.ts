/*
 * Describes goals that belong to one employee, from the form fields through the status steps to
 * the card. Progress isn't among the fields: the card's slider names it, and completing a goal
 * stamps it to 100. A goal can be completed or cancelled from in_progress or at_risk, and no step
 * leads out of either end.
 */
import { Target } from 'lucide-react'
import { readList, readObject } from '#lib/read.ts'
import { listInput } from '../parts/dataInputs.tsx'
import { choice, data, day, defineModule, long, person, text } from '../records/module.ts'

export default defineModule({
  table: 'crewden_goals',
  noun: 'goal',
  icon: Target,
  hint: 'What someone wants to reach, with the results that show it.',
  right: 'own',
  people: ['employee_id'],
  messages: { added: 'Goal created', refused: 'Failed to create goal' },
  fields: [
    text('title', { required: true }),
    person('employee_id', { required: true }),
    long('description'),
    choice('goal_type', 'individual team department company development'),
    choice('priority', 'low medium high critical', { initial: 'medium' }),
    day('due_date'),
    data('key_results', { input: listInput('text', { hasDone: true }) }),
  ],
  statuses: {
    in_progress: {},
    at_risk: { verb: 'At Risk', from: ['in_progress'] },
    completed: { verb: 'Complete', from: ['in_progress', 'at_risk'], stamps: { progress: 100 } },
    cancelled: { verb: 'Cancel goal', from: ['in_progress', 'at_risk'] },
  },
  card: {
    title: ({ title }) => title,
    under: ({ employee_id, due_date }, { who, short }) => [
      who(employee_id, '—'),
      due_date && `Due ${short(due_date)}`,
    ],
    badges: ['goal_type', 'priority'],
    text: 'description',
    slider: 'progress',
    // Shows how many key results are done. With three results of which two have done set to true,
    // the line reads "Key Results: 2/3".
    facts: ({ key_results }) => {
      const results = readList(key_results)
      // The strict comparison counts a real true and nothing else, so a missing done or the text
      // "true" stays uncounted.
      const done = results.filter((result) => readObject(result).done === true).length
      // With no results the entry is false instead of text, which avoids a "0/0" line.
      return [results.length > 0 && `Key Results: ${done}/${results.length}`]
    },
  },
})
