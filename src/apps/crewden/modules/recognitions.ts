/*
 * Declares the thanks that one person gives another, and a card that reads as the recipient's name
 * with the giver below it. Only the giver is listed under people.
 */
import { PartyPopper } from 'lucide-react'
import { choice, defineModule, long, person } from '../records/module.ts'

export default defineModule({
  table: 'crewden_recognitions',
  noun: 'recognition',
  icon: PartyPopper,
  hint: 'A thank-you that everyone can read.',
  right: 'booked',
  people: ['given_by_id'],
  messages: { added: 'Recognition given! 🎉', refused: 'Failed to give recognition' },
  fields: [
    person('recipient_id', { required: true }),
    person('given_by_id', {
      // Gets the field's own value first and then the other values of the form. The returned text
      // is the reason for refusal; undefined lets the value pass.
      check: (giver, { recipient_id }) =>
        giver === recipient_id ? 'Cannot recognize yourself' : undefined,
      label: 'Given by',
      required: true,
    }),
    choice('category', 'kudos teamwork innovation leadership customer_focus going_beyond'),
    long('message', { required: true }),
  ],
  card: {
    title: ({ recipient_id }, { who }) => who(recipient_id),
    under: ({ given_by_id }, { who }) => [`from ${who(given_by_id)}`],
    badges: ['category'],
    text: 'message',
  },
})
