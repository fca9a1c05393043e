/*
 * Declares the notice board: the fields of a notice, the steps it goes through and its card. A
 * draft can only be published, and a published notice can be archived or recalled. No verb leads
 * on from those two, so both are final as far as these steps go.
 */
import { Megaphone } from 'lucide-react'
import {
  choice,
  defineModule,
  flag,
  long,
  moment,
  person,
  tags,
  text,
  tones,
  wordsOf,
} from '../records/module.ts'

export default defineModule({
  table: 'crewden_notice_board',
  noun: 'notice',
  icon: Megaphone,
  hint: 'What everyone should know.',
  right: 'notices',
  people: ['posted_by'],
  messages: { added: 'Notice posted', refused: 'Failed to create notice' },
  fields: [
    text('title', { required: true }),
    long('content', { required: true }),
    choice('category', 'general announcement event policy urgent celebration'),
    choice('priority', 'low normal high urgent', { initial: 'normal' }),
    choice('target_audience', 'all department management new_hires', {
      help: 'Says whom it is meant for. Everyone who works here can read it.',
    }),
    person('posted_by', { label: 'From' }),
    moment('expires_at', { label: 'Expires' }),
    flag('is_pinned', { label: 'Pinned' }),
    flag('requires_acknowledgment', { label: 'Must be acknowledged' }),
    flag('is_anonymous', { label: 'Anonymous' }),
    flag('allow_comments', { label: 'May be commented', initial: true }),
    tags('tags', { form: 'change' }),
    long('notes'),
  ],
  statuses: {
    draft: {},
    published: { verb: 'Publish', from: ['draft'] },
    archived: { verb: 'Archive', from: ['published'] },
    recalled: { verb: 'Recall', from: ['published'] },
  },
  card: {
    title: ({ title, is_pinned }) => (is_pinned ? `📌 ${title}` : title),
    // A normal priority gives false instead of a mark. The ?? gives 'neutral' to a priority for
    // which tones has no entry.
    marks: ({ priority }) => [
      priority !== 'normal' && { text: wordsOf(priority), tone: tones[priority] ?? 'neutral' },
    ],
    // is_anonymous is tested first, so who is not even asked for an anonymous notice. A notice for
    // all gets no second entry, while one for management gets 'For: ' and its words.
    under: ({ is_anonymous, posted_by, target_audience }, { who }) => [
      is_anonymous ? 'Anonymous' : who(posted_by, 'System'),
      target_audience !== 'all' && `For: ${wordsOf(target_audience)}`,
    ],
    badges: ['category'],
    text: 'content',
    // The count shows only where acknowledgment is required, so other notices don't show a
    // pointless 0. The length is compared with 0 so that an empty list gives false and not the
    // number 0.
    facts: ({ requires_acknowledgment, acknowledgment_count, tags, expires_at }, { short }) => [
      requires_acknowledgment && `✅ ${acknowledgment_count} ack'd`,
      tags.length > 0 && `🏷️ ${tags.join(', ')}`,
      expires_at && `⏰ Expires ${short(expires_at)}`,
    ],
    // Only the pin colours the edge; an urgent notice stands out by its mark alone.
    edge: ({ is_pinned }) => is_pinned && 'warning',
    details: ({ content }) => [content],
  },
})
