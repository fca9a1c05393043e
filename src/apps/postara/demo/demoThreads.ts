/*
 * Builds a small mailbox in memory: received letters from the table below, and sent ones from the
 * follow-up samples. Each thread holds exactly one message. The received threads come first,
 * because the sent ones are copied from the first of them and then overwritten. Folders are put
 * together once at load, and both lookups at the end read from them.
 */
import type { MailMessage, MailThread } from '../records/mail.ts'
import { demoFollowUps } from './demoFollowUps.ts'

export const demoAddress = 'you@sample.example'

/** Samples for whoever looks at the app without a mailbox. All of it is invented. */
const samples = [
  [
    'Mara Lindqvist',
    'mara@northlake.example',
    'Offer for the new office',
    'The landlord agreed to the lower rent. Can you look at the draft of the lease before Thursday?',
    2,
    true,
    '',
  ],
  [
    'Tomás Rivero',
    'tomas@riverowood.example',
    'Samples are on their way',
    'Three kinds of oak, all oiled. The courier says Tuesday. Let me know which one you like best.',
    5,
    false,
    '',
  ],
  [
    'Fennimore Bank',
    'no-reply@fennimore.example',
    'Your statement for December',
    'Your monthly statement is ready.',
    9,
    false,
    'updates',
  ],
  [
    'Ines Okafor',
    'ines@brightwater.example',
    'Re: Figures for the board',
    'Thanks! The second table is perfect. One question about the costs of the move.',
    27,
    true,
    '',
  ],
  [
    'Design Weekly',
    'hello@designweekly.example',
    'Ten quiet interfaces',
    'What calm software has in common, and three studios to watch.',
    33,
    false,
    'promotions',
  ],
  [
    'Jonas Weil',
    'jonas@weil-partner.example',
    'Contract with two changes',
    'Please find attached the contract. We confirmed the dates and changed the notice period.',
    52,
    false,
    '',
  ],
  [
    'Amira Said',
    'amira@saidstudio.example',
    'Photos of the fair',
    'Here are the best twenty. Use whatever you like.',
    75,
    false,
    '',
  ],
  [
    'Climbing group',
    'list@rocks.example',
    'Saturday at nine?',
    'The weather looks good. Who brings the rope?',
    100,
    false,
    'forums',
  ],
] as const

/**
 * Defaults shared by threads and messages. It is spread first, so that a field named after it
 * wins, as is_starred does on a thread.
 */
const blank = {
  account_id: 'demo',
  is_starred: false,
  is_archived: false,
  is_trashed: false,
  is_junk: false,
  is_snoozed: false,
  snooze_until: null,
  is_pinned: false,
  is_muted: false,
  remind_at: null,
  remind_days: null,
  priority: null,
  ai_summary: null,
  is_private: false,
  woke_at: null,
  has_sent: false,
  has_received: true,
  size_bytes: 24_000,
  people_text: '',
} as const

/**
 * One instant for all samples, so that the gaps between them are exactly the hours in the table.
 */
const began = Date.now()

/**
 * The hours in the table rise from row to row, so this list is already newest first. The inbox
 * shows it without sorting, and a new row has to keep that order.
 */
const threads = samples.map(
  ([name, email, subject, text, hours, isUnread, category], at): MailThread => {
    // The table says how many hours ago a letter came: 27 puts it a day and three hours before the
    // module loaded.
    const time = new Date(began - hours * 3_600_000).toISOString()
    // The thread in row 2 is demo-2 and its message demo-2-0, so the two kinds of id never meet.
    const id = `demo-${at}`
    // The check against MailMessage keeps the inferred type, and the added record type lets the
    // object carry the extra fields that come from blank.
    const message = {
      ...blank,
      id: `${id}-0`,
      thread_id: id,
      seq: at + 1,
      mail_id: `<${id}@sample.example>`,
      answers: [],
      subject,
      from_email: email,
      from_name: name,
      to: [{ email: demoAddress, name: 'You' }],
      cc: [],
      bcc: [],
      reply_to: [],
      people: [email],
      sent_at: time,
      created_at: time,
      snippet: text,
      body_text: text,
      body_html: null,
      attachments: [],
      is_read: !isUnread,
      is_sent: false,
      is_automatic: false,
      is_urgent: false,
      is_forwarded: false,
      box: 'inbox',
      box_before: null,
      category: category || null,
      leave_link: null,
      gone_at: null,
    } satisfies MailMessage & Record<string, unknown>
    // Some traits hang on the row's position: row 0 is labelled and important, row 3 starred, row
    // 5 has files. Reordering the table moves these traits to other letters. An empty category
    // becomes null here and in the message.
    return {
      ...blank,
      id,
      subject,
      snippet: text,
      participant_emails: [email],
      sender_name: name,
      message_count: 1,
      last_message_at: time,
      listed_at: time,
      last_seq: at + 1,
      is_read: !isUnread,
      is_starred: at === 3,
      has_files: at === 5,
      labels: at === 0 ? ['Office'] : [],
      category: category || null,
      ai_priority: at === 0 ? 'important' : 'normal',
      created_at: time,
      updated_at: time,
      messages: [message],
    }
  },
)

/**
 * The times are UTC strings of one format, so comparing them as text puts them in order of time.
 * Sorting makes a new array and leaves the given one alone.
 */
const newestFirst = (all: readonly MailThread[]) =>
  all.toSorted((a, b) => b.listed_at.localeCompare(a.listed_at))

/** Letters whose answers somebody waits for. */
const followUps = newestFirst(
  demoFollowUps.map(
    ({ id, recipientName, recipientEmail, subject, text, sentAt, expectedReplyHours }) => {
      const time = sentAt.toISOString()
      // What the letter and its thread have in common. It is spread after the copied sample in
      // both, or the sample's own subject and text would stay.
      const said = { subject, snippet: text, is_read: true, created_at: time }
      // The first received thread serves as the pattern, so the table must have at least one row.
      // Whatever is not overwritten below keeps that thread's value.
      const [like] = threads
      const letter = {
        ...like!.messages![0]!,
        ...said,
        id: `${id}-0`,
        thread_id: id,
        from_email: demoAddress,
        from_name: 'You',
        to: [{ email: recipientEmail, name: recipientName }],
        people: [recipientEmail],
        sent_at: time,
        body_text: text,
        is_sent: true,
      }
      // The pattern carries the label Office and the priority important, so both are reset here. A
      // letter that expects its reply within 48 hours gets a reminder 48 hours after sending, and
      // remind_days 2.
      return {
        ...like!,
        ...said,
        id,
        participant_emails: [recipientEmail],
        sender_name: recipientName,
        last_message_at: time,
        listed_at: time,
        has_sent: true,
        has_received: false,
        labels: [],
        ai_priority: 'normal',
        remind_at: new Date(sentAt.getTime() + expectedReplyHours * 3_600_000).toISOString(),
        remind_days: expectedReplyHours / 24,
        messages: [letter],
      }
    },
  ),
)

/**
 * The sent letters appear under all, reminders and sent, but not in the inbox. Two lists are
 * merged for all, which is why it needs sorting again. A folder without an entry shows as empty.
 */
const folders: Partial<Record<string, MailThread[]>> = {
  inbox: threads,
  all: newestFirst([...threads, ...followUps]),
  starred: threads.filter(({ is_starred }) => is_starred),
  reminders: followUps,
  sent: followUps,
}

/** What a folder of the samples shows. */
export const demoThreads = (folder: string): MailThread[] => folders[folder] ?? []

/**
 * Searches all because that list holds both received and sent threads. An unknown id gives
 * undefined.
 */
export const demoThread = (id: string): MailThread | undefined =>
  demoThreads('all').find((thread) => thread.id === id)
