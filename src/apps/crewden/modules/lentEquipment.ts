/*
 * Describes items lent to an employee for a while, from checkout to return, loss or damage. The
 * steps stamp dates and flags that aren't among the fields here, so they are the part of this
 * module that sets them.
 */
import { MonitorSmartphone } from 'lucide-react'
import { localToday } from '#lib/day.ts'
import { choice, day, defineModule, flag, long, money, person, text } from '../records/module.ts'

/**
 * A damaged item can still be returned, and that step stamps the return date without touching
 * damage_reported, so the damage stays on record. Lost can be reached from checked_out alone, and
 * no step leads out of it or out of returned.
 */
export default defineModule({
  table: 'crewden_equipment_checkout',
  noun: 'lent item',
  icon: MonitorSmartphone,
  hint: 'What is lent for a while. What someone keeps is an asset.',
  right: 'held',
  people: ['employee_id'],
  messages: { added: 'Equipment checked out', refused: 'Failed to create checkout' },
  fields: [
    text('equipment_name', { required: true }),
    person('employee_id', { required: true }),
    day('checkout_date', { required: true, initial: localToday }),
    day('expected_return_date'),
    choice('equipment_type', 'laptop phone camera projector tool vehicle'),
    choice('equipment_category', 'it media facilities'),
    choice('condition_at_checkout', 'new good fair poor', { initial: 'good' }),
    choice('checkout_purpose', 'daily_use travel event project'),
    text('asset_tag'),
    text('serial_number'),
    text('brand'),
    text('model'),
    text('checkout_location'),
    text('accessories_included'),
    money('replacement_cost'),
    flag('insurance_covered', { label: 'Insured' }),
    long('notes'),
  ],
  statuses: {
    checked_out: {},
    returned: {
      verb: 'Returned',
      from: ['checked_out', 'damaged'],
      stamps: { actual_return_date: 'today' },
    },
    lost: {
      verb: 'Lost',
      from: ['checked_out'],
      stamps: { is_lost: true, lost_reported_date: 'today' },
    },
    damaged: { verb: 'Damaged', from: ['checked_out'], stamps: { damage_reported: true } },
  },
})
