/*
 * Declares passports, visas and permits, with their renewal and the card that warns before they
 * end. A document goes round from active to renewal_pending, processing and back to active. Both
 * the renewal step and the card count the days left with daysLeft, and both use 90 days as their
 * outer limit.
 */
import { Stamp } from 'lucide-react'
import { localToday } from '#lib/day.ts'
import { daysLeft, leftText } from '#lib/people/expiry.ts'
import {
  choice,
  day,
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
 * The expiry date is checked against issue_date by name. The medical status and biometrics are
 * marked form: 'change', so they belong to later edits and not to the first entry. Only an active
 * document can be suspended, and no step leads back.
 */
export default defineModule({
  table: 'crewden_visas',
  noun: 'visa',
  icon: Stamp,
  hint: 'Passports, visas and permits, and when they end.',
  right: 'held',
  people: ['employee_id'],
  messages: { added: 'Visa record created', refused: 'Failed to create visa record' },
  fields: [
    text('document_number', { required: true }),
    person('employee_id', { required: true }),
    choice('visa_type', 'work business residence student dependent tourist'),
    choice('document_type', 'visa passport work_permit residence_permit'),
    text('issuing_country'),
    text('nationality'),
    day('issue_date', { initial: localToday }),
    day('expiry_date', { check: notBefore('issue_date') }),
    text('sponsor'),
    choice('sponsor_type', 'company self family government'),
    text('profession_on_visa'),
    choice('max_entries', 'single double multiple', { initial: 'multiple', label: 'Entries' }),
    money('cost', { blank: 0 }),
    choice('paid_by', 'company employee shared'),
    long('notes'),
    choice('medical_status', 'not_required pending passed failed', { form: 'change' }),
    flag('biometrics_done', { form: 'change' }),
  ],
  statuses: {
    active: { verb: 'Approve', from: ['processing'] },
    renewal_pending: {
      verb: 'Start Renewal',
      from: ['active'],
      // Without a count of days, 91 stands in, which is just over the limit, so a document with no
      // end date is not offered for renewal. With 90 days left the step opens, with 91 it does
      // not.
      when: ({ expiry_date }) => (daysLeft(expiry_date, localToday()) ?? 91) <= 90,
    },
    processing: { verb: 'Processing', from: ['renewal_pending'] },
    suspended: { verb: 'Suspend', from: ['active'] },
  },
  card: {
    title: ({ document_type, document_number }) => `${wordsOf(document_type)} · ${document_number}`,
    under: ({ employee_id, nationality, issuing_country }, { who }) => [
      who(employee_id),
      nationality && `🏳️ ${nationality}`,
      issuing_country && `Issued by ${issuing_country}`,
    ],
    badges: ['visa_type'],
    facts: (row, { day, money, today }) => {
      // The count is tested against undefined further down and not for truthiness, because 0 days
      // left is a real answer that has to be shown.
      const left = daysLeft(row.expiry_date, today)
      // Built once because both the toned and the plain form of the line use it; it is dropped
      // when there is no count.
      const expires = `⏰ Expires: ${day(row.expiry_date)}${leftText(left, '(EXPIRED)')}`
      // With 91 days or more the expiry is plain text, from 90 down to 31 it is a warning, and
      // from 30 down it turns destructive. Change the 90 together with the one in the renewal
      // step, or the card and the step will disagree.
      return [
        row.issue_date && `📅 Issued: ${day(row.issue_date)}`,
        left !== undefined &&
          (left <= 90 ? { text: expires, tone: left <= 30 ? 'destructive' : 'warning' } : expires),
        `🔑 ${row.max_entries} entry`,
        row.sponsor && `🏢 ${row.sponsor} (${row.sponsor_type})`,
        row.cost > 0 && `💰 ${money(row.cost)} (${row.paid_by})`,
        row.profession_on_visa && `👤 ${row.profession_on_visa}`,
        `🏥 Medical: ${wordsOf(row.medical_status)}`,
        row.biometrics_done ? '✅ Biometrics' : '⬜ No biometrics',
      ]
    },
  },
})
