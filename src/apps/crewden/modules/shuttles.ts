/*
 * Declares the company's bus routes: from where to where, when, how often and with which vehicle.
 * The name, both ends and the departure are required, while the arrival may stay open.
 */
import { Bus } from 'lucide-react'
import { choice, defineModule, flag, long, text, time, whole } from '../records/module.ts'

/**
 * A route has one departure time, so a bus that leaves twice a day needs two entries. Seats have
 * 40 both at the start and as the blank.
 */
export default defineModule({
  table: 'crewden_shuttle_services',
  noun: 'shuttle',
  icon: Bus,
  hint: 'Buses of the company.',
  right: 'shared',
  people: [],
  messages: { added: 'Shuttle route created', refused: 'Failed to create' },
  fields: [
    text('route_name', { required: true }),
    text('origin_location', { label: 'From', required: true }),
    text('destination_location', { label: 'To', required: true }),
    time('departure_time', { required: true }),
    time('arrival_time'),
    choice('service_type', 'daily_commute airport event'),
    choice('vehicle_type', 'bus minibus van'),
    choice('frequency', 'weekdays daily weekly on_demand'),
    whole('vehicle_capacity', { label: 'Seats', initial: '40', blank: 40 }),
    text('driver_name'),
    flag('is_accessible', { label: 'Accessible', initial: true }),
    flag('has_wifi', { label: 'Wi-Fi' }),
    long('notes'),
  ],
})
