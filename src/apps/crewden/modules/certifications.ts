/*
 * Describes earned certificates and a card that warns as they run out. The facts and the edge both
 * count the days to the expiry date and compare them with renewalDays, so text and border change
 * colour on the same day.
 */
import { BadgeCheck } from 'lucide-react'
import { daysLeft, leftText } from '#lib/people/expiry.ts'
import {
  choice,
  day,
  defineModule,
  long,
  money,
  notBefore,
  person,
  text,
} from '../records/module.ts'

/** From so many days on, a certificate waits for its renewal. */
const renewalDays = 60

export default defineModule({
  table: 'crewden_certifications',
  noun: 'certification',
  icon: BadgeCheck,
  hint: 'Certificates that people earned. What a trade requires by law is a licence.',
  right: 'held',
  people: ['employee_id'],
  messages: { added: 'Certification added', refused: 'Failed to add certification' },
  fields: [
    text('certification_name', { required: true }),
    person('employee_id', { required: true }),
    text('issuing_organization', { required: true }),
    choice('category', 'professional technical safety language academic other'),
    text('credential_id'),
    day('issue_date', { required: true }),
    day('expiry_date', { check: notBefore('issue_date') }),
    text('verification_url'),
    money('cost', { blank: 0 }),
    choice('paid_by', 'company employee shared'),
    long('notes'),
  ],
  card: {
    title: ({ certification_name }) => certification_name,
    // The arrow mark is added only when there is an address to open.
    marks: ({ verification_url }) => [
      verification_url && { text: '↗', tone: 'outline', href: verification_url },
    ],
    under: ({ issuing_organization, employee_id, credential_id }, { who }) => [
      issuing_organization,
      who(employee_id),
      credential_id && `ID: ${credential_id}`,
    ],
    badges: ['category'],
    // At 61 days left the text is plain, from 60 down to 1 it is a warning, and at 0 or below it
    // turns destructive. The zero test must come first, since those values also lie under
    // renewalDays.
    facts: ({ issue_date, expiry_date, cost, paid_by }, { day, money, today }) => {
      const left = daysLeft(expiry_date, today)
      const expires = `Expires: ${day(expiry_date)}${leftText(left, '(expired)')}`
      return [
        `Issued: ${day(issue_date)}`,
        left !== undefined &&
          (left <= 0
            ? { text: expires, tone: 'destructive' }
            : left <= renewalDays
              ? { text: expires, tone: 'warning' }
              : expires),
        cost > 0 && `${money(cost)} (${paid_by})`,
      ]
    },
    // A certificate without an expiry date is treated as having 61 days left, one beyond the
    // limit, so it gets no coloured edge.
    edge: ({ expiry_date }, today) => {
      const left = daysLeft(expiry_date, today) ?? renewalDays + 1
      return left <= 0 ? 'destructive' : left <= renewalDays && 'warning'
    },
  },
})
