/*
 * Describes the talks held with people who leave: the reason, an overall rating, separate ratings
 * by topic and the conclusions.
 */
import { DoorOpen } from 'lucide-react'
import { localToday } from '#lib/day.ts'
import { ratingsInput } from '../parts/dataInputs.tsx'
import {
  between,
  choice,
  data,
  day,
  defineModule,
  flag,
  long,
  person,
  whole,
} from '../records/module.ts'

/**
 * The overall rating starts at 3, the middle of the allowed 1 to 5, and 3 is also its blank value.
 * An untouched rating therefore looks the same as a deliberate 3.
 */
export default defineModule({
  table: 'crewden_exit_interviews',
  noun: 'exit interview',
  icon: DoorOpen,
  hint: 'Why people leave, in their own words.',
  right: 'hr',
  people: ['employee_id'],
  messages: { added: 'Exit interview created', refused: 'Failed to create exit interview' },
  fields: [
    person('employee_id', { required: true }),
    person('interviewer_id'),
    day('interview_date', { initial: localToday }),
    choice(
      'reason_for_leaving',
      'voluntary better_offer relocation career_change management workload retirement dismissal',
    ),
    whole('overall_rating', {
      label: 'Rating, 1 to 5',
      initial: '3',
      blank: 3,
      check: between(1, 5),
    }),
    flag('would_return'),
    data('feedback', {
      input: ratingsInput(['Work itself', 'Manager', 'Pay', 'Colleagues', 'Chances']),
    }),
    long('key_insights'),
    long('recommendations'),
  ],
})
