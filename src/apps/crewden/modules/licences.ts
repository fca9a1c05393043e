/*
 * Describes the licences that employees hold, with three statuses and a card that warns as the
 * expiry date comes near. The warning is worked out from the date and today, not from the status,
 * so the two can differ. No step here leads into expired; the Renewed step leads out of it.
 */
import { FileBadge } from 'lucide-react'
import { daysLeft } from '#lib/people/expiry.ts'
import {
  choice,
  day,
  decimal,
  defineModule,
  flag,
  long,
  money,
  notBefore,
  person,
  text,
  wordsOf,
} from '../records/module.ts'

/**
 * notBefore names issue_date by its column, so renaming that field means changing the check as
 * well.
 */
export default defineModule({
  table: 'crewden_employee_licenses',
  noun: 'licence',
  icon: FileBadge,
  hint: 'What a trade requires by law. Other certificates are under Certifications.',
  right: 'held',
  people: ['employee_id'],
  messages: { added: 'License record added', refused: 'Failed to add license' },
  fields: [
    text('license_name', { required: true }),
    person('employee_id', { required: true }),
    choice('license_type', 'professional driving medical trade security'),
    text('license_number'),
    choice('renewal_frequency', 'annual biennial once'),
    day('issue_date'),
    day('expiry_date', { check: notBefore('issue_date') }),
    money('renewal_cost', { blank: 0 }),
    text('issuing_authority'),
    text('issuing_country'),
    text('regulatory_body'),
    flag('is_mandatory', { label: 'Mandatory' }),
    flag('compliance_required', { label: 'Required by law' }),
    flag('is_verified', { label: 'Verified', form: 'change' }),
    flag('continuing_education_required', { label: 'Needs further training', form: 'change' }),
    decimal('ce_hours_completed', { label: 'Hours of training done', form: 'change' }),
    decimal('ce_hours_required', { label: 'Hours of training needed', form: 'change' }),
    long('notes'),
  ],
  statuses: {
    active: { verb: 'Renewed', from: ['expired', 'suspended'] },
    expired: {},
    suspended: { verb: 'Suspend', from: ['active'] },
  },
  card: {
    title: ({ license_name }) => license_name,
    // Each mark is falsy when its value is missing or its flag is off.
    marks: ({ license_number, is_mandatory, is_verified, compliance_required }) => [
      license_number && { text: license_number, tone: 'outline' },
      is_mandatory && { text: 'Mandatory', tone: 'warning' },
      is_verified && { text: '✓ Verified', tone: 'success' },
      compliance_required && { text: 'Compliance', tone: 'primary' },
    ],
    // employee_name comes ready on the row, unlike cards that turn employee_id into a name with
    // who.
    under: ({ employee_name }) => [employee_name],
    badges: ['license_type'],
    // The day and money here are the card's helpers and hide the imported field builders of the
    // same names.
    facts: (row, { day, money, today }) => {
      // A result of -5 gives "Expired 5d ago", 12 gives a warning with "12d until expiry", and 45
      // gives the plain date. Zero falls in the expired branch, and 30 still warns.
      const left = daysLeft(row.expiry_date, today)
      // undefined is tested by name because 0 is a real count of days that must not be dropped. A
      // renewal cost of 0, which is also what a blank becomes, gives no line.
      return [
        row.issuing_authority && `🏛️ ${row.issuing_authority}`,
        row.issuing_country && `🌍 ${row.issuing_country}`,
        row.department && `🏢 ${row.department}`,
        `🔄 ${wordsOf(row.renewal_frequency)}`,
        left !== undefined &&
          (left <= 0
            ? { text: `Expired ${-left}d ago`, tone: 'destructive' }
            : left <= 30
              ? { text: `${left}d until expiry`, tone: 'warning' }
              : `Exp: ${day(row.expiry_date)}`),
        row.renewal_cost > 0 && `Renewal: ${money(row.renewal_cost)}`,
        row.continuing_education_required &&
          `CE: ${row.ce_hours_completed ?? 0}/${row.ce_hours_required ?? 0} hrs`,
      ]
    },
  },
})
