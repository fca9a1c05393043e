/*
 * Declares the probations of employees, with the people who go along with them. The employee, the
 * supervisor and the mentor are all listed under people, but only the employee is required.
 */
import { Hourglass } from 'lucide-react'
import { choice, day, defineModule, long, notBefore, person, whole } from '../records/module.ts'

/**
 * The check on end_date refers to start_date by its name, so renaming that field means changing it
 * there too.
 */
export default defineModule({
  table: 'crewden_probations',
  noun: 'probation',
  icon: Hourglass,
  hint: 'The first months, until someone stays.',
  right: 'held',
  people: ['employee_id', 'supervisor_id', 'mentor_id'],
  messages: { added: 'Probation created', refused: 'Failed to create probation' },
  fields: [
    person('employee_id', { required: true }),
    day('start_date', { required: true }),
    day('end_date', { check: notBefore('start_date'), required: true }),
    choice('probation_type', 'initial extended promotion'),
    choice('review_frequency', 'monthly weekly biweekly'),
    person('supervisor_id'),
    person('mentor_id'),
    whole('reviews_total', { label: 'Reviews', initial: '3', blank: 3 }),
    whole('goals_set', { label: 'Goals', initial: '0', blank: 0 }),
    long('notes'),
  ],
})
