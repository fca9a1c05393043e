/*
 * Declares cars driven by one person and how their card reads. The driver is a person field that
 * is also named in assigns, and the card shows it as the last line under the title.
 */
import { CarFront } from 'lucide-react'
import { writeFigure } from '#core/ui/notation.ts'
import {
  choice,
  day,
  decimal,
  defineModule,
  long,
  money,
  person,
  text,
  wordsOf,
  year,
} from '../records/module.ts'

/**
 * assigned has no verb, so no step of its own leads to it. Service can start from available or
 * assigned, but Ready leads back to available only.
 */
export default defineModule({
  table: 'crewden_vehicles',
  noun: 'vehicle',
  icon: CarFront,
  hint: 'Cars that people drive as their own. Those that everyone shares are the fleet.',
  right: 'held',
  people: ['assigned_to'],
  messages: { added: 'Vehicle added', refused: 'Failed to add vehicle' },
  fields: [
    text('make', { required: true }),
    text('model', { required: true }),
    person('assigned_to', { label: 'Driver' }),
    choice('vehicle_type', 'sedan suv hatchback van truck motorcycle electric'),
    year('year'),
    text('license_plate'),
    text('color', { label: 'Colour' }),
    choice('fuel_type', 'gasoline diesel hybrid electric'),
    decimal('odometer_reading', { label: 'Kilometres', blank: 0 }),
    text('insurance_provider'),
    day('insurance_expiry'),
    day('registration_expiry'),
    day('next_service_date'),
    money('monthly_allowance', { blank: 0 }),
    money('purchase_cost', { blank: 0 }),
    text('parking_spot'),
    long('notes'),
  ],
  assigns: 'assigned_to',
  statuses: {
    available: { verb: 'Ready', from: ['in_service'] },
    assigned: {},
    in_service: { verb: 'Service', from: ['available', 'assigned'] },
  },
  card: {
    // Dropping empty parts before joining avoids stray spaces and the word "null" when the year is
    // unknown.
    title: ({ year, make, model }) => [year, make, model].filter(Boolean).join(' '),
    // The name that who returns decides the last line: a falsy one gives "Unassigned".
    under: ({ license_plate, color, assigned_to }, { who }) => [
      license_plate || 'No plate',
      color,
      who(assigned_to, '') ? `Assigned to ${who(assigned_to, '')}` : 'Unassigned',
    ],
    badges: ['vehicle_type'],
    // Amounts of zero are left out, so a car with no allowance does not show one. A service due
    // today already counts as due because of the <=, while one due tomorrow is a plain line
    // without the warning tone. The dates are compared as they stand, so both must be in the same
    // sortable form.
    facts: (row, { money, short, day, today }) => [
      wordsOf(row.fuel_type),
      row.odometer_reading > 0 && `📏 ${writeFigure(row.odometer_reading)} km`,
      row.purchase_cost > 0 && `💰 ${money(row.purchase_cost)}`,
      row.monthly_allowance > 0 && `📆 ${money(row.monthly_allowance)}/mo`,
      row.parking_spot && `🅿️ ${row.parking_spot}`,
      row.insurance_expiry && `🛡️ Ins: ${day(row.insurance_expiry)}`,
      row.next_service_date &&
        (row.next_service_date <= today
          ? { text: `🔧 Service: ${short(row.next_service_date)}`, tone: 'warning' }
          : `🔧 Service: ${short(row.next_service_date)}`),
    ],
  },
})
