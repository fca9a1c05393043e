/*
 * Declares the policies as texts to be read, with a card that shows the text, its dates and how
 * many have acknowledged it. No person belongs to a policy, so people is empty.
 */
import { ScrollText } from 'lucide-react'
import { choice, day, defineModule, flag, long, text } from '../records/module.ts'

export default defineModule({
  table: 'crewden_policies',
  noun: 'policy',
  plural: 'policies',
  icon: ScrollText,
  hint: 'The rules themselves, as people read them.',
  right: 'shared',
  people: [],
  messages: { added: 'Policy created', refused: 'Failed to create policy' },
  fields: [
    text('title', { required: true }),
    long('content'),
    choice('category', 'general conduct leave remote_work security safety expenses'),
    day('effective_date'),
    day('review_date'),
    flag('requires_acknowledgment', { label: 'Must be acknowledged' }),
  ],
  card: {
    title: ({ title }) => title,
    // Either date may be missing, and its entry then drops out instead of formatting nothing. Here
    // day is the formatter, not the imported field builder.
    under: ({ effective_date, review_date }, { day }) => [
      effective_date && `From ${day(effective_date)}`,
      review_date && `looked at again ${day(review_date)}`,
    ],
    badges: ['category'],
    text: 'content',
    // Without the requirement the count is left out, even if it is above 0.
    facts: ({ requires_acknowledgment, acknowledgment_count }) => [
      requires_acknowledgment && `✅ ${acknowledgment_count} ack'd`,
    ],
    details: ({ content }) => [content],
  },
})
