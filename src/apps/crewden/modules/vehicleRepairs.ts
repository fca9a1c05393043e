/*
 * Declares services and repairs of cars, with the kind of work, who does it and what it may cost.
 */
import { Cog } from 'lucide-react'
import { choice, day, defineModule, long, money, text } from '../records/module.ts'

/**
 * The table name speaks of maintenance logs although the noun is a vehicle repair, so search for
 * both. Only log_title is required; the date, the cost and the workshop can stay open.
 */
export default defineModule({
  table: 'crewden_vehicle_maintenance_logs',
  noun: 'vehicle repair',
  icon: Cog,
  hint: 'Services and repairs of cars.',
  right: 'shared',
  people: [],
  messages: { added: 'Log created', refused: 'Failed to add' },
  fields: [
    text('log_title', { required: true }),
    choice('maintenance_type', 'preventive repair inspection recall'),
    choice('maintenance_category', 'mechanical electrical body tyres'),
    choice('priority', 'low medium high urgent', { initial: 'medium' }),
    choice('service_provider_type', 'in_house dealer garage'),
    day('scheduled_date'),
    money('estimated_cost'),
    text('service_provider'),
    text('technician_name'),
    long('symptoms_reported'),
    long('notes'),
  ],
})
