/*
 * Declares the bookings of meeting rooms: who takes which room, from when to when, and what has to
 * stand ready. What it is for, the room, both times and the person are required.
 */
import { DoorClosed } from 'lucide-react'
import {
  choice,
  defineModule,
  flag,
  long,
  notBefore,
  person,
  text,
  wallTime,
  whole,
} from '../records/module.ts'

/**
 * The check on end_time refers to start_time by name, so the two must be renamed together. The
 * minutes are kept out of the form with form: false, so nobody types a length that contradicts the
 * two times.
 */
export default defineModule({
  table: 'crewden_room_bookings',
  noun: 'room booking',
  icon: DoorClosed,
  hint: 'Meeting rooms. Nobody can take one that is taken.',
  right: 'booked',
  people: ['employee_id'],
  messages: { added: 'Room booked', refused: 'Failed to book' },
  fields: [
    text('booking_title', { label: 'What for', required: true }),
    text('room_name', { required: true }),
    wallTime('start_time', { required: true }),
    wallTime('end_time', { check: notBefore('start_time'), required: true }),
    whole('duration_minutes', { label: 'Minutes', form: false }),
    person('employee_id', { label: 'Booked by', required: true }),
    choice('room_type', 'meeting_room conference_room boardroom training_room'),
    choice('booking_category', 'internal client interview training'),
    whole('capacity', { initial: '10', blank: 10 }),
    flag('catering_requested', { label: 'Catering' }),
    flag('av_setup_required', { label: 'Screen and sound' }),
    flag('video_conferencing'),
    long('notes'),
  ],
})
