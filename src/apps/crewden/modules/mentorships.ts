/*
 * Describes pairs of mentor and mentee, with the period and the number of meetings planned.
 */
import { Compass } from 'lucide-react'
import { localToday } from '#lib/day.ts'
import {
  choice,
  day,
  defineModule,
  long,
  notBefore,
  person,
  text,
  whole,
} from '../records/module.ts'

/**
 * Both person columns stand in people, so a mentorship concerns two employees, and both must be
 * given. The end date is checked against start_date by column name. A blank number of meetings
 * becomes 0.
 */
export default defineModule({
  table: 'crewden_mentorships',
  noun: 'mentorship',
  icon: Compass,
  hint: 'Who learns from whom.',
  right: 'held',
  people: ['mentee_id', 'mentor_id'],
  messages: { added: 'Mentorship created', refused: 'Failed to create mentorship' },
  fields: [
    text('program_name', { required: true }),
    person('mentor_id', { required: true }),
    person('mentee_id', { required: true }),
    choice('program_type', 'one_on_one group peer reverse'),
    choice('focus_area', 'general leadership technical career onboarding'),
    choice('meeting_frequency', 'weekly biweekly monthly', { initial: 'biweekly' }),
    whole('total_sessions_planned', { label: 'Meetings planned', blank: 0 }),
    day('start_date', { initial: localToday }),
    day('end_date', { check: notBefore('start_date') }),
    long('goals'),
    long('notes'),
  ],
})
