/*
 * Declares work clothes from request to return, and how their card reads. Approving, issuing and
 * returning follow one another, and the stamps set on the way are what the card's facts later look
 * at.
 */
import { Shirt } from 'lucide-react'
import {
  choice,
  day,
  defineModule,
  flag,
  long,
  money,
  person,
  text,
  whole,
  wordsOf,
} from '../records/module.ts'

/**
 * The fields marked form: 'change' and byHr concern the handover, which comes after the request.
 * in_use has no verb, but items in it can still be returned, lost or damaged.
 */
export default defineModule({
  table: 'crewden_uniforms',
  noun: 'uniform',
  icon: Shirt,
  hint: 'Work clothes, from the request to the return.',
  right: 'asked',
  people: ['employee_id'],
  messages: { added: 'Uniform record created', refused: 'Failed to create uniform record' },
  fields: [
    text('item_name', { required: true }),
    person('employee_id', { required: true }),
    choice('uniform_type', 'standard safety formal seasonal'),
    text('size'),
    text('color', { label: 'Colour' }),
    whole('quantity', { initial: '1', blank: 1 }),
    money('unit_cost', { blank: 0 }),
    text('vendor'),
    money('deposit_amount', { blank: 0 }),
    long('notes'),
    day('issue_date', { form: 'change', byHr: true }),
    choice('condition_on_issue', 'new good fair poor', { form: 'change', byHr: true }),
    flag('deposit_refunded', { form: 'change', byHr: true }),
    day('expected_return_date', { form: 'change', byHr: true }),
  ],
  statuses: {
    requested: {},
    approved: { verb: 'Approve', from: ['requested'] },
    issued: { verb: 'Issue', from: ['approved'], stamps: { issue_date: 'today' } },
    in_use: {},
    returned: {
      verb: 'Return',
      from: ['issued', 'in_use'],
      stamps: { is_returned: true, return_date: 'today' },
    },
    lost: { verb: 'Lost', from: ['issued', 'in_use'] },
    damaged: { verb: 'Damaged', from: ['issued', 'in_use'] },
  },
  card: {
    // The count appears only above one: three pairs of boots read "Boots (×3)", a single pair just
    // "Boots".
    title: ({ item_name, quantity }) => (quantity > 1 ? `${item_name} (×${quantity})` : item_name),
    under: ({ employee_id, size, color }, { who }) => [
      who(employee_id),
      size && `Size ${size}`,
      color,
    ],
    badges: ['uniform_type'],
    // Each fact that does not apply comes out falsy instead of as text. Issuing stamps issue_date,
    // which brings up the first line. Returning stamps is_returned and return_date, which drops
    // the "Return by" warning and shows the day of return in its place. That warning stands for as
    // long as the item is out, even before the date has passed.
    facts: (row, { day, short, money }) => [
      row.issue_date && `📅 Issued: ${day(row.issue_date)}`,
      (row.total_cost ?? 0) > 0 && `💰 ${money(row.total_cost)}`,
      row.deposit_amount > 0 &&
        `🔒 Deposit: ${money(row.deposit_amount)}${row.deposit_refunded ? ' ✅' : ''}`,
      row.vendor && `🏢 ${row.vendor}`,
      row.expected_return_date &&
        !row.is_returned && {
          text: `⏰ Return by: ${short(row.expected_return_date)}`,
          tone: 'warning',
        },
      row.is_returned && row.return_date && `✅ Returned: ${short(row.return_date)}`,
      `${wordsOf(row.condition_on_issue)} condition`,
    ],
  },
})
