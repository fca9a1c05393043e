/*
 * Declares the shifts that people work, each on one day with a start, an end and a break.
 */
import { CalendarClock } from 'lucide-react'
import { localToday } from '#lib/day.ts'
import { choice, day, defineModule, person, text, time, whole } from '../records/module.ts'

/**
 * A new shift runs from 09:00 to 17:00 with a break of 30 minutes. The break has 0 as its blank,
 * so clearing it means none, while the times keep their usual hours.
 */
export default defineModule({
  table: 'crewden_shifts',
  noun: 'shift',
  icon: CalendarClock,
  hint: 'Who works when.',
  right: 'held',
  people: ['employee_id'],
  messages: { added: 'Shift added', refused: 'Failed to add shift' },
  newestLast: true,
  isLong: true,
  fields: [
    person('employee_id', { required: true }),
    day('shift_date', { required: true, initial: localToday }),
    time('start_time', { initial: '09:00', blank: '09:00' }),
    time('end_time', { initial: '17:00', blank: '17:00' }),
    whole('break_minutes', { initial: '30', blank: 0 }),
    choice('shift_type', 'regular night weekend on_call split overtime'),
    text('location'),
  ],
})
