/*
 * Describes what people must hold by law, and the card that shows how long it stays valid. Two
 * signals run side by side: the expiry text follows the date, while the coloured edge follows the
 * stored status.
 */
import { ShieldCheck } from 'lucide-react'
import { daysLeft } from '#lib/people/expiry.ts'
import {
  choice,
  day,
  defineModule,
  flag,
  long,
  notBefore,
  person,
  text,
  whole,
} from '../records/module.ts'

/**
 * Expired and expiring_soon have no verb, so no action here leads into them. Verify leads out of
 * both and out of pending, and stamps verified_at with the current time.
 */
export default defineModule({
  table: 'crewden_compliance',
  noun: 'compliance record',
  icon: ShieldCheck,
  hint: 'What someone must have by law: checks, trainings, permits. Their trade’s licences and their certificates stand beside it.',
  right: 'held',
  people: ['employee_id'],
  messages: { added: 'Compliance record added', refused: 'Failed to create record' },
  fields: [
    person('employee_id', { required: true }),
    text('title', { required: true }),
    choice(
      'compliance_type',
      'certification license training background_check medical work_permit other',
    ),
    text('issuing_authority'),
    text('reference_number'),
    day('issue_date'),
    day('expiry_date', { check: notBefore('issue_date') }),
    flag('is_mandatory', { label: 'Mandatory' }),
    whole('reminder_days', { initial: '30', blank: 30 }),
    long('notes'),
  ],
  statuses: {
    pending: {},
    valid: {
      verb: 'Verify',
      from: ['pending', 'expiring_soon', 'expired'],
      stamps: { verified_at: 'now' },
    },
    expiring_soon: {},
    expired: {},
  },
  card: {
    title: ({ title }) => title,
    marks: ({ is_mandatory }) => [is_mandatory && { text: 'MANDATORY', tone: 'destructive' }],
    under: ({ employee_id, issuing_authority, reference_number }, { who }) => [
      who(employee_id),
      issuing_authority,
      reference_number && `#${reference_number}`,
    ],
    badges: ['compliance_type'],
    // With 12 days left the text ends in 12d left, and at minus 5 it reads 5d overdue. Without an
    // expiry date the text is still built, but the check on left keeps it off the card.
    facts: ({ issue_date, expiry_date }, { day, today }) => {
      const left = daysLeft(expiry_date, today)
      const until = left !== undefined && (left > 0 ? `${left}d left` : `${-left}d overdue`)
      const expires = `Expires: ${day(expiry_date)} (${until})`
      return [
        issue_date && `Issued: ${day(issue_date)}`,
        left !== undefined && (left <= 30 ? { text: expires, tone: 'warning' } : expires),
      ]
    },
    // The order matters: a mandatory record that expires soon gets the milder warning, because
    // that status is tested first. Other mandatory records are destructive until valid.
    edge: ({ status, is_mandatory }) =>
      status === 'expiring_soon' ? 'warning' : is_mandatory && status !== 'valid' && 'destructive',
    details: ({ verified_at, notes }, { day }) => [
      verified_at && `Verified: ${day(verified_at)}`,
      notes && `Notes: ${notes}`,
    ],
  },
})
