/*
 * Describes shared vehicles as one plain data object handed to defineModule, with no status steps
 * and no card of its own. The module exports nothing else.
 */
import { Truck } from 'lucide-react'
import { choice, defineModule, flag, long, text, year } from '../records/module.ts'

/**
 * assigned_driver is free text, not a person field, so the people list stays empty.
 */
export default defineModule({
  table: 'crewden_fleet_management',
  noun: 'fleet vehicle',
  icon: Truck,
  hint: 'Cars that everyone shares. A car that someone drives as their own is under Company cars.',
  right: 'shared',
  people: [],
  messages: { added: 'Vehicle added', refused: 'Failed to add' },
  fields: [
    text('vehicle_name', { required: true }),
    choice('vehicle_type', 'sedan suv van truck bus'),
    choice('vehicle_category', 'company leased rental'),
    choice('fuel_type', 'gasoline diesel hybrid electric'),
    year('year'),
    text('make'),
    text('model'),
    text('license_plate'),
    text('assigned_driver'),
    text('assigned_department'),
    flag('gps_enabled', { label: 'GPS' }),
    long('notes'),
  ],
})
