/*
 * Offers ready-made answers to a thread by key words alone, and gives a tone to a suggested text.
 * Subject and preview are searched as one lower-case text against a table, and the first row with
 * a hit supplies its three replies. toneOf stands apart from that table and judges a text by its
 * own words.
 */
import type { MailThread } from '../records/mail.ts'

export type ReplyTone = 'positive' | 'neutral' | 'question' | 'schedule'

export interface SmartReply {
  id: string
  text: string
  tone: ReplyTone
  source: 'ai' | 'heuristic'
}

type Row = readonly [words: readonly string[], ...replies: readonly [string, ReplyTone][]]

const rows: readonly Row[] = [
  [
    ['meet', 'call', 'schedule', 'calendar', 'sync', 'catch up', 'availability'],
    ["Works for me! I'll be there.", 'positive'],
    ['Can we reschedule to later this week?', 'schedule'],
    ['What times work best for you?', 'question'],
  ],
  [
    ['?', 'can you', 'could you', 'would you', 'please', 'help', 'need', 'request'],
    ["Sure, I'll take care of it!", 'positive'],
    ['Let me look into this and get back to you.', 'neutral'],
    ['Can you provide more details?', 'question'],
  ],
  [
    ['update', 'fyi', 'heads up', 'letting you know', 'status', 'progress', 'report'],
    ['Thanks for the update!', 'positive'],
    ['Noted, thanks for sharing.', 'neutral'],
    ['Any next steps on this?', 'question'],
  ],
  [
    ['review', 'feedback', 'thoughts', 'opinion', 'draft', 'look at', 'check'],
    ['Looks great, approved!', 'positive'],
    ['I have a few suggestions — will reply in detail.', 'neutral'],
    ['When do you need this by?', 'schedule'],
  ],
  [
    [''],
    ['Thanks, got it!', 'positive'],
    ["I'll follow up on this shortly.", 'neutral'],
    ["Let's discuss this further.", 'question'],
  ],
]

/** Three short answers by what a thread's subject and preview say. */
export function heuristicSmartReplies({
  subject,
  snippet,
}: Pick<MailThread, 'subject' | 'snippet'>): SmartReply[] {
  const text = `${subject ?? ''} ${snippet ?? ''}`.toLowerCase()
  // Earlier rows take precedence: “Can we meet?” holds the “?” of the second row too, but “meet”
  // in the first decides.
  const [, ...replies] = rows.find(([words]) => words.some((word) => text.includes(word)))!
  return replies.map(([reply, tone], at) => ({
    id: `h${at + 1}`,
    text: reply,
    tone,
    source: 'heuristic',
  }))
}

/** What kind of answer a suggested text is. */
export function toneOf(text: string): ReplyTone {
  // Scheduling is tested before the question mark, so “Can we reschedule to later this week?”
  // counts as schedule and not as question.
  if (/reschedul|later|tomorrow|next week|o.clock|when do/i.test(text)) return 'schedule'
  if (text.includes('?')) return 'question'
  return /thank|great|sure|works|yes|happy|perfect|!/i.test(text) ? 'positive' : 'neutral'
}
