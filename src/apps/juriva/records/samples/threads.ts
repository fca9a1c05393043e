/*
 * Makes sample conversations, their messages and the reader's marks out of one list. The three
 * sets of rows are tied by the place of a thread in `listed`: `idOf` turns it into the thread's
 * id, and messages and marks repeat that id. A thread's last message is taken from its own
 * messages, so the two agree.
 */
import { sampleScope } from '#core/live/sampleRows.ts'
import { sampleRows } from '../sampled.ts'
import type { Message, Thread, ThreadMark } from '../threads.ts'

interface SampleThread {
  subject: string
  channel: 'internal' | 'client' | 'opposing'
  matter?: string
  /**
   * Left out for internal threads in the list; both recipient columns are then null.
   */
  recipient?: [name: string, email: string]
  /** Minutes ago, the last one first unread where it says so. */
  messages: [sender: string, minutes: number, body: string][]
  isUnread?: boolean
  isStarred?: boolean
}

const listed: SampleThread[] = [
  {
    subject: 'Answer to the notice',
    channel: 'internal',
    matter: 'lease',
    isUnread: true,
    isStarred: true,
    messages: [
      ['Mara Lindqvist', 300, 'The notice names clause 14.\nDid anybody read the annex?'],
      ['You', 240, 'I did. The annex takes warehouses out of it.'],
      ['Priya Raman', 35, 'Then we can say no by Friday.\n\nI draft the letter tonight.'],
    ],
  },
  {
    subject: 'Documents for the purchase',
    channel: 'client',
    matter: 'merger',
    recipient: ['Alder Foods', 'office@alderfoods.example'],
    isUnread: true,
    messages: [['Alder Foods', 95, 'The supply contracts are in the data room now.']],
  },
  {
    subject: 'Offer to settle',
    channel: 'opposing',
    matter: 'patent',
    recipient: ['Meridian Optics', 'legal@meridianoptics.example'],
    isStarred: true,
    messages: [
      ['Meridian Optics', 1500, 'We would talk about a licence, without admitting anything.'],
    ],
  },
  {
    subject: 'Expert for the hinge',
    channel: 'internal',
    matter: 'patent',
    messages: [['Jonah Adeyemi', 2900, 'Dr. Maurer is free from the 12th.']],
  },
  {
    subject: 'Holidays in February',
    channel: 'internal',
    messages: [['Tomás Vidal', 4400, 'I am away in the second week. Priya stands in for me.']],
  },
]

/**
 * Minutes become milliseconds: 95 gives 5,700,000, taken off the present time.
 */
const ago = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()
/**
 * Threads, messages and marks must all build the id here, or they no longer find each other.
 */
const idOf = (n: number) => `sample-thread-${n}`

export const sampleThreads = sampleRows<Thread>(() =>
  listed.map(({ subject, channel, matter, recipient, messages }, n) => {
    // Messages stand oldest first, so the last one sums up the thread: with 300, 240 and 35
    // minutes, `last_at` is 35 minutes ago. An entry needs at least one message, as taking an
    // empty list apart would throw.
    const [sender, minutes, body] = messages.at(-1)!
    return {
      id: idOf(n),
      workspace_id: sampleScope,
      matter_id: matter ? `sample-${matter}` : null,
      subject,
      channel,
      recipient_name: recipient?.[0] ?? null,
      recipient_email: recipient?.[1] ?? null,
      participants: [],
      last_message: body,
      last_at: ago(minutes),
      last_by: sender === 'You' ? 'sample-you' : null,
      created_by: null,
      created_at: ago(minutes),
    }
  }),
)

export const sampleMessages = sampleRows<Message>(() =>
  listed.flatMap(({ messages }, n) =>
    messages.map(([sender_name, minutes, body], m) => ({
      id: `sample-message-${n}-${m}`,
      workspace_id: sampleScope,
      thread_id: idOf(n),
      sender_id: sender_name === 'You' ? 'sample-you' : null,
      sender_name,
      sender_email: null,
      body,
      earlier: null,
      files: [],
      letter_id: null,
      delivery: null,
      delivery_error: null,
      mail_id: null,
      created_at: ago(minutes),
    })),
  ),
)

/**
 * A mark has the id of its thread, because `markThread` changes sample marks by thread id. A read
 * thread gets the present time as `read_at`, which is later than its last message; an unread one
 * gets null.
 */
export const sampleMarks = sampleRows<ThreadMark>(() =>
  listed.map(({ isUnread, isStarred = false }, n) => ({
    id: idOf(n),
    user_id: '',
    thread_id: idOf(n),
    workspace_id: sampleScope,
    read_at: isUnread ? null : ago(0),
    is_starred: isStarred,
    is_archived: false,
    created_at: ago(n),
  })),
)
