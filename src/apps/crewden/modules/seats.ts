/*
 * Declares who sits where permanently, and what the place is equipped with. Only the employee is
 * required; building, floor, zone, seat and the like are free text, to be filled in as far as a
 * site uses them.
 */
import { Armchair } from 'lucide-react'
import { choice, defineModule, flag, long, person, text, whole } from '../records/module.ts'

/**
 * A new seat starts with one monitor, five days a week. has_monitor and monitor_count are separate
 * fields with no condition between them, so switching the flag off leaves the count at 1 until
 * that is changed as well.
 */
export default defineModule({
  table: 'crewden_seating',
  noun: 'seat',
  icon: Armchair,
  hint: 'Who sits where for good. A desk for a day is a desk booking.',
  right: 'shared',
  people: ['employee_id'],
  messages: { added: 'Seating assignment created', refused: 'Failed to create seating assignment' },
  fields: [
    person('employee_id', { required: true }),
    choice('seat_type', 'desk standing_desk office phone_booth bench'),
    choice('booking_type', 'permanent shared rotating'),
    whole('days_per_week', { initial: '5', blank: 5 }),
    text('team'),
    text('building'),
    text('floor'),
    text('zone'),
    text('section'),
    text('seat_number'),
    text('desk_number'),
    text('room_name'),
    text('wing'),
    flag('has_monitor', { label: 'Monitor', initial: true }),
    whole('monitor_count', { label: 'Monitors', initial: '1', blank: 1 }),
    flag('has_docking_station', { label: 'Docking station' }),
    flag('has_standing_option', { label: 'Can be raised' }),
    flag('is_window_seat', { label: 'At a window' }),
    flag('is_accessible', { label: 'Accessible', initial: true }),
    long('notes'),
  ],
})
