/*
 * Describes the reservation of a desk by one person for one date, with where it stands and what it
 * offers.
 */
import { MonitorCheck } from 'lucide-react'
import { localToday } from '#lib/day.ts'
import { choice, day, defineModule, flag, long, person, text } from '../records/module.ts'

/**
 * The date starts as today and can't be left out. The flags for the whole day, a monitor and a
 * docking station start out set, so whoever needs less has to clear them.
 */
export default defineModule({
  table: 'crewden_desk_hoteling',
  noun: 'desk booking',
  icon: MonitorCheck,
  hint: 'A desk for a day.',
  right: 'booked',
  people: ['employee_id'],
  messages: { added: 'Desk booking created', refused: 'Failed to create' },
  fields: [
    text('booking_title', { label: 'What for', required: true }),
    person('employee_id', { required: true }),
    day('booking_date', { required: true, initial: localToday }),
    text('desk_name', { label: 'Desk' }),
    choice('desk_type', 'standard standing quiet window'),
    text('building'),
    text('floor'),
    text('zone'),
    text('employee_team', { label: 'Team' }),
    flag('is_all_day', { label: 'All day', initial: true }),
    flag('has_monitor', { label: 'Monitor', initial: true }),
    flag('has_docking_station', { label: 'Docking station', initial: true }),
    long('notes'),
  ],
})
