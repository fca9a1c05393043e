/*
 * Declares the register of parking assignments, each tying an employee to a spot, a permit and a
 * vehicle. Only the employee is required, so an assignment can be made before its spot number or
 * licence plate is known. It declares neither statuses nor a card.
 */
import { SquareParking } from 'lucide-react'
import { choice, defineModule, flag, long, money, person, text } from '../records/module.ts'

/**
 * Of the four flags, swap_eligible alone starts as true, so whoever adds an assignment has to
 * switch it off for a spot that must stay with its holder.
 */
export default defineModule({
  table: 'crewden_parking',
  noun: 'parking spot',
  icon: SquareParking,
  hint: 'Who parks where.',
  right: 'held',
  people: ['employee_id'],
  messages: { added: 'Parking assignment created', refused: 'Failed to create parking assignment' },
  fields: [
    text('spot_number'),
    person('employee_id', { required: true }),
    choice('spot_type', 'standard compact accessible motorcycle visitor'),
    choice('permit_type', 'annual monthly daily temporary'),
    money('permit_cost'),
    text('lot_name'),
    text('building'),
    text('level'),
    text('zone'),
    text('license_plate'),
    text('vehicle_make'),
    text('vehicle_model'),
    text('vehicle_color', { label: 'Colour' }),
    flag('is_covered', { label: 'Covered' }),
    flag('is_secured', { label: 'Secured' }),
    flag('has_ev_charger', { label: 'Charger' }),
    flag('swap_eligible', { label: 'May be swapped', initial: true }),
    long('notes'),
  ],
})
