/*
 * Declares the register of the company's buildings and land, with no person attached to any of
 * them. Only the name is required.
 */
import { Building2 } from 'lucide-react'
import { choice, decimal, defineModule, flag, long, text, whole } from '../records/module.ts'

/**
 * The country starts as 'US' but has an empty blank, so clearing it is not the same as leaving it
 * alone. Floors have 1 for both.
 */
export default defineModule({
  table: 'crewden_company_properties',
  noun: 'property',
  plural: 'properties',
  icon: Building2,
  hint: 'Offices and other places of the company.',
  right: 'shared',
  people: [],
  messages: { added: 'Property added', refused: 'Failed to add' },
  fields: [
    text('property_name', { required: true }),
    choice('property_type', 'office warehouse retail factory land'),
    choice('property_category', 'owned leased shared'),
    text('city'),
    text('state'),
    text('country', { initial: 'US', blank: '' }),
    decimal('total_area_sqft', { label: 'Area in sq ft' }),
    whole('floor_count', { label: 'Floors', initial: '1', blank: 1 }),
    whole('max_occupancy'),
    flag('green_building'),
    long('notes'),
  ],
})
