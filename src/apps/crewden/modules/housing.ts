/*
 * Describes homes provided to employees, each tied to one person, with the rent, deposit and
 * company share as separate amounts.
 */
import { House } from 'lucide-react'
import { localToday } from '#lib/day.ts'
import { choice, day, defineModule, long, money, person, text, whole } from '../records/module.ts'

/**
 * localToday is passed without being called, so the move-in date isn't frozen at the moment this
 * module loads. A blank amount for rent, company share or deposit becomes 0, while
 * employee_contribution is declared with form set to false.
 */
export default defineModule({
  table: 'crewden_housing',
  noun: 'home',
  icon: House,
  hint: 'Flats and houses that the company provides.',
  right: 'held',
  people: ['employee_id'],
  messages: { added: 'Housing record created', refused: 'Failed to create housing record' },
  fields: [
    text('property_name', { required: true }),
    money('employee_contribution', { form: false }),
    person('employee_id', { required: true }),
    choice('housing_type', 'apartment house studio shared'),
    text('address'),
    text('city'),
    text('unit_number'),
    whole('bedrooms', { initial: '1', blank: 1 }),
    choice('occupancy_type', 'single couple family shared'),
    money('monthly_rent', { blank: 0 }),
    money('company_contribution', { blank: 0 }),
    money('deposit_amount', { blank: 0 }),
    choice('furnishing_status', 'furnished semi_furnished unfurnished'),
    day('move_in_date', { initial: localToday }),
    day('lease_end'),
    text('landlord_name'),
    long('notes'),
  ],
})
