/*
 * Describes, as data, what a workplace offers its people, with where and when to use it and what
 * it costs. Records belong to nobody in particular and pass through no statuses.
 */
import { Coffee } from 'lucide-react'
import { choice, defineModule, flag, long, money, text, whole } from '../records/module.ts'

/**
 * The plural is spelled out, as adding an s to the noun wouldn't give it. The three amounts have a
 * blank value of 0, while capacity has none.
 */
export default defineModule({
  table: 'crewden_amenities',
  noun: 'amenity',
  plural: 'amenities',
  icon: Coffee,
  hint: 'What everyone here may use.',
  right: 'shared',
  people: [],
  messages: { added: 'Amenity created', refused: 'Failed to create amenity' },
  fields: [
    text('name', { required: true }),
    choice('amenity_type', 'facility food fitness parking childcare transport recreation'),
    text('location'),
    text('floor_building', { label: 'Building and floor' }),
    text('operating_hours'),
    text('days_available'),
    text('provider'),
    whole('capacity'),
    flag('booking_required', { label: 'Must be booked' }),
    flag('is_accessible', { label: 'Accessible', initial: true }),
    flag('is_free', { label: 'Free', initial: true }),
    money('monthly_cost', { blank: 0 }),
    money('annual_budget', { blank: 0 }),
    money('employee_contribution', { blank: 0 }),
    long('description'),
    long('notes'),
  ],
})
