/*
 * Declares rooms for rest, prayer or nursing, with where they are, what they offer and how long
 * one booking lasts.
 */
import { Flower2 } from 'lucide-react'
import { choice, defineModule, flag, long, text, whole } from '../records/module.ts'

/**
 * Capacity and booking length repeat their default in initial and blank, so '30' and 30 have to
 * change together. Being bookable and having a lock start switched on; a room without a lock needs
 * that flag cleared by hand.
 */
export default defineModule({
  table: 'crewden_wellness_rooms',
  noun: 'wellness room',
  icon: Flower2,
  hint: 'Rooms to rest, pray or feed a child in.',
  right: 'shared',
  people: [],
  messages: { added: 'Wellness room created', refused: 'Failed to create' },
  fields: [
    text('room_name', { required: true }),
    choice('room_type', 'meditation prayer lactation quiet nap'),
    choice('category', 'mental_health family faith rest'),
    text('room_number'),
    text('building'),
    text('floor'),
    whole('capacity', { initial: '1', blank: 1 }),
    whole('booking_duration_min', { label: 'Minutes at a time', initial: '30', blank: 30 }),
    flag('is_bookable', { label: 'Can be booked', initial: true }),
    flag('has_lock', { label: 'Lock', initial: true }),
    flag('has_sound_proofing', { label: 'Soundproof' }),
    flag('has_natural_light', { label: 'Daylight' }),
    long('notes'),
  ],
})
