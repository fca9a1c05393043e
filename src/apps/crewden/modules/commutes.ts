/*
 * Describes single journeys to work, with the means of transport, the distance and the time taken.
 */
import { Footprints } from 'lucide-react'
import {
  choice,
  day,
  decimal,
  defineModule,
  flag,
  long,
  person,
  text,
  whole,
} from '../records/module.ts'

/**
 * green_commute is a flag of its own and isn't worked out from the transport mode or the fuel, so
 * changing one of those leaves it as it was. The day is kept off the form.
 */
export default defineModule({
  table: 'crewden_commute_tracking',
  noun: 'commute',
  icon: Footprints,
  hint: 'How people come to work.',
  right: 'own',
  people: ['employee_id'],
  messages: { added: 'Commute entry logged', refused: 'Failed to create' },
  isLong: true,
  fields: [
    text('entry_title', { label: 'What', required: true }),
    day('commute_date', { label: 'Day', form: false }),
    person('employee_id', { required: true }),
    choice('transport_mode', 'car_solo carpool bus train bicycle walking remote'),
    choice('commute_type', 'regular occasional business'),
    choice('fuel_type', 'gasoline diesel hybrid electric none'),
    decimal('distance_km', { label: 'Kilometres' }),
    whole('duration_min', { label: 'Minutes' }),
    text('origin_city'),
    text('destination_city'),
    flag('green_commute', { label: 'Without exhaust' }),
    long('notes'),
  ],
})
