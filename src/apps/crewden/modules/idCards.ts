/*
 * Describes ID cards and the steps that switch them on and off. A card can move between active and
 * suspended as often as needed, but no step leads out of cancelled.
 */
import { IdCard } from 'lucide-react'
import { choice, day, defineModule, long, person, text } from '../records/module.ts'

/**
 * Each status step stamps is_active and deactivated_at together, so the two agree: suspending sets
 * false and the current time, and activating sets true and clears the time to null.
 */
export default defineModule({
  table: 'crewden_id_cards',
  noun: 'ID card',
  icon: IdCard,
  hint: 'Cards that open doors and say who someone is.',
  right: 'held',
  people: ['employee_id'],
  messages: { added: 'ID card created', refused: 'Failed to create ID card' },
  fields: [
    text('card_number', { required: true }),
    person('employee_id', { required: true }),
    choice('card_type', 'standard temporary visitor contractor'),
    choice('access_level', 'standard restricted elevated full'),
    day('expiry_date'),
    text('blood_group'),
    text('emergency_contact'),
    text('emergency_phone'),
    text('rfid_tag'),
    long('notes'),
  ],
  statuses: {
    active: {
      verb: 'Activate',
      from: ['suspended'],
      stamps: { is_active: true, deactivated_at: null },
    },
    suspended: {
      verb: 'Suspend',
      from: ['active'],
      stamps: { is_active: false, deactivated_at: 'now' },
    },
    cancelled: {
      verb: 'Cancel',
      from: ['active', 'suspended'],
      stamps: { is_active: false, deactivated_at: 'now' },
    },
  },
})
