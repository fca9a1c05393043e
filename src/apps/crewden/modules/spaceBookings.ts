/*
 * Sets up bookings of spaces as one object handed to defineModule. A booking is a title, a day,
 * two times and the employee it is for. No statuses are declared, so it has no steps to go
 * through.
 */
import { LayoutGrid } from 'lucide-react'
import { localToday } from '#lib/day.ts'
import {
  choice,
  day,
  defineModule,
  flag,
  long,
  notBefore,
  person,
  text,
  time,
  whole,
} from '../records/module.ts'

/**
 * notBefore names start_time as a string, so a rename must be made in both places. localToday is
 * handed over uncalled, which keeps the day from being fixed when the module loads.
 */
export default defineModule({
  table: 'crewden_workspace_reservations',
  noun: 'space booking',
  icon: LayoutGrid,
  hint: 'Project areas, booths and other spaces. Meeting rooms are booked under Room bookings.',
  right: 'booked',
  people: ['employee_id'],
  messages: { added: 'Reservation created', refused: 'Failed to create' },
  fields: [
    text('reservation_title', { label: 'What for', required: true }),
    text('space_name', { label: 'Space' }),
    day('reservation_date', { required: true, initial: localToday }),
    time('start_time'),
    time('end_time', { check: notBefore('start_time') }),
    person('employee_id', { required: true }),
    choice('space_type', 'meeting_room project_area phone_booth lounge event_space'),
    choice('purpose', 'meeting workshop focus_work event interview'),
    whole('attendees_count', { label: 'People', initial: '1', blank: 1 }),
    text('building'),
    text('floor'),
    flag('needs_projector', { label: 'Projector' }),
    flag('needs_video_conference', { label: 'Video conference' }),
    long('notes'),
  ],
})
