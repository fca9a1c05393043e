// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { analyzeTone } from '../compose/analyzeTone.ts'
import { trimCompletion, wantsCompletion } from '../compose/completion.ts'
import {
  answerDraft,
  asWritten,
  joinQuote,
  quoteOf,
  splitQuote,
  withSignature,
} from '../compose/composeDraft.ts'
import { rewriteTone } from '../compose/rewriteTone.ts'
import type { MailAttachment, MailMessage, MailThread } from '../records/mail.ts'
import { rankSnippets, snippetVariables } from '../records/snippets.ts'
import {
  contractTitle,
  contractTypeFromText,
  detectContractAttachments,
  otherSide,
  threadToDocument,
} from './handoff.ts'
import { detectMeetingDate } from './meetingDate.ts'
import { messageSentiment } from './messageMood.ts'
import { heuristicSmartReplies } from './smartReplies.ts'
import { responseTimeStats, threadDigest } from './threadDigest.ts'
import { exportName, threadToHtml, threadToText } from './threadExport.ts'
import { threadParticipants } from './threadParticipants.ts'
import { toggleReaction } from './toggleReaction.ts'

/**
 * A mail from Zoe in which `more` is spread last, so that a case names just the fields it is
 * about. The cast lets the other fields of MailMessage stay out.
 */
const mail = (more: Partial<MailMessage>) =>
  ({
    id: 'm',
    from_email: 'zoe@x.example',
    from_name: 'Zoe',
    to: [],
    cc: [],
    bcc: [],
    reply_to: [],
    attachments: [],
    body_text: '',
    subject: 'Roof',
    sent_at: '2027-01-02T09:00:00Z',
    created_at: '2027-01-02T09:00:00Z',
    is_sent: false,
    ...more,
  }) as MailMessage
/**
 * The participants are set by hand and not drawn from the messages, so a case can let the two
 * disagree.
 */
const thread = (messages: MailMessage[], more: Partial<MailThread> = {}) =>
  ({
    id: 't',
    subject: 'Roof',
    snippet: 'Hello',
    participant_emails: ['zoe@x.example'],
    last_message_at: '2027-01-02T09:00:00Z',
    messages,
    ...more,
  }) as MailThread
const ann = { email: 'ann@me.example', name: 'Ann' }
const ben = { email: 'ben@x.example', name: 'Ben' }
/**
 * Each file has the same id and storage path, so two of them with one name count as the same file
 * in detectContractAttachments.
 */
const file = (filename: string, content_type = 'application/pdf') =>
  ({ id: '2', filename, content_type, size_bytes: 9, storage_path: '' }) as MailAttachment

it('answers everybody but the mailbox itself, and whoever asks to be answered elsewhere', () => {
  const to = (mode: 'reply' | 'reply_all' | 'forward', message: Partial<MailMessage>) => {
    // The mailbox has two addresses, written here in other capitals than in the mails below, so
    // the cases pass only if case is ignored.
    const draft = answerDraft(mode, thread([mail(message)]), ['Ann@me.example', 'ann@work.example'])
    return [
      draft.subject,
      draft.to.map(({ email }) => email).join(),
      draft.cc.map(({ email }) => email).join(),
      draft.attachments.length,
    ]
  }
  const atWork = { email: 'Ann@work.example', name: '' }
  // Zoe wrote the mail and is answered; Ben moves from `to` into the copy, and both addresses of
  // Ann drop out.
  expect(to('reply_all', { to: [ann, ben], cc: [atWork] })).toEqual([
    'Re: Roof',
    'zoe@x.example',
    'ben@x.example',
    0,
  ])
  // Repeated prefixes shrink to a single “Re:”, while the “was:” inside the subject stays.
  expect(to('reply', { subject: 'RE: Re: Dates (was: Roof)' })[0]).toBe('Re: Dates (was: Roof)')
  expect(to('reply', { reply_to: [ben] })).toEqual(['Re: Roof', 'ben@x.example', '', 0])
  // An answer to a mail that the mailbox sent itself goes to the recipient of that mail, not back
  // to its sender.
  expect(to('reply', { is_sent: true, from_email: ann.email, to: [ben] })).toEqual([
    'Re: Roof',
    'ben@x.example',
    '',
    0,
  ])
  // A forward starts without recipients and takes the files along.
  expect(to('forward', { attachments: [file('a.pdf')] })).toEqual(['Fwd: Roof', '', '', 1])
  // With neither a message nor a participant there is nobody to answer, and the draft must still
  // come back.
  expect(answerDraft('reply', thread([], { participant_emails: [] }), []).to).toEqual([])
})

it('quotes an answer as text, so that no picture counts its readers', () => {
  const cleaned = '<p>Hi <img src="https://spy.example/1.gif"></p>'
  // The reply is built from `body_text`, escaped and with its line break kept as a tag; the HTML
  // passed beside it leaves no trace. A forward, next, keeps that HTML whole.
  expect(quoteOf('reply', mail({ body_text: 'a < b\nc' }), cleaned)).toMatch(
    /wrote:<\/p><blockquote>a &lt; b<br>c<\/blockquote>$/,
  )
  expect(quoteOf('forward', mail({}), cleaned)).toContain(cleaned)
  // Splitting has to undo joining exactly, with a quote and without one, or a draft would change
  // each time it is taken apart.
  for (const quote of ['', cleaned])
    expect(splitQuote(joinQuote('<p>Mine</p>', quote))).toEqual({ body: '<p>Mine</p>', quote })
  // Paragraphs and list items without a direction get “auto”, and one that was set stays. The
  // empty paragraph gains a line break, without which a browser would give it no height; the list
  // itself and the preformatted block are left alone.
  expect(
    asWritten('<p>a</p><p></p><p dir="rtl">b</p><ul><li class="x">c</li></ul><pre>d</pre>'),
  ).toBe(
    '<p dir="auto">a</p><p dir="auto"><br></p><p dir="rtl">b</p><ul><li dir="auto" class="x">c</li></ul><pre>d</pre>',
  )
})

// An unknown tone such as “loud” gives the text back untouched, outer spaces included, and so does
// a blank text in a known tone. “Good morning” is kept as the body of the letter, with a
// salutation put above it.
it.each([
  [
    'formal',
    'Hi Ann,\n\nSend it. Thanks!',
    'Dear Ann,\nSend it. Thank you for your consideration.\n\nKind regards',
  ],
  ['formal', 'Good morning', 'Dear Sir/Madam,\n\nGood morning\n\nKind regards'],
  ['friendly', 'Dear Ann, we cannot come.', "Hey there! we can't come."],
  ['concise', 'Hi Ann, I just wanted to let you know that it works.', 'it works.'],
  ['persuasive', 'I think we should go. Right?', 'I strongly recommend we go. Right?'],
  ['loud', ' as it was ', ' as it was '],
  ['formal', '  ', '  '],
])('rewrites in a %s tone', (tone, text, wanted) => expect(rewriteTone(text, tone)).toBe(wanted))

it('goes on from where a letter ends', () => {
  // The suggestion repeats the last word of the letter, so “meeting” is cut away along with the
  // enclosing quotation marks. If nothing else was suggested, as in the next case, the result is
  // empty.
  expect(trimCompletion('"meeting, see you there"', 'Thanks for the meeting')).toBe(
    ', see you there',
  )
  expect(trimCompletion('meeting', 'the meeting')).toBe('')
  // The repeated “now” is not cut: the suggestion comes back whole.
  expect(trimCompletion('now we go', 'not now')).toBe('now we go')
  // The length of `before` is the position of the cursor, with `after` standing behind it.
  const wants = (before: string, after = '') => wantsCompletion(before + after, before.length)
  // A sentence left open at the end of its line wants completing, even with a signature further
  // down. Text behind the cursor on the same line, a closed sentence or a bare salutation wants
  // none.
  expect([
    wants('We meet on Friday at'),
    wants('We meet on Friday at', '\n\nBest, Dora'),
    wants('We meet on Friday at', ' noon'),
    wants('We meet on Friday.'),
    wants('Dear Mara'),
  ]).toEqual([true, true, false, false, false])
})

it('suggests usual answers by the first words that fit', () => {
  const first = (subject: string) => heuristicSmartReplies({ subject, snippet: null })[0]?.text
  // Key words are found inside longer words as well: “Recall” contains “call” and gets the answer
  // for meetings.
  expect(['Can we meet?', 'Recall', 'Please', 'FYI', 'Feedback', 'Hello'].map(first)).toEqual([
    "Works for me! I'll be there.",
    "Works for me! I'll be there.",
    "Sure, I'll take care of it!",
    'Thanks for the update!',
    'Looks great, approved!',
    'Thanks, got it!',
  ])
})

it('knows who took part, and who was only copied', () => {
  // Ben first appears as a recipient and then writes under an address in capitals; Cat stands in
  // the thread's participants but in no message.
  const people = threadParticipants(
    thread(
      [
        mail({ to: [ben], cc: [ann] }),
        mail({ from_email: 'BEN@x.example', from_name: 'Ben', to: [] }),
      ],
      { participant_emails: ['cat@x.example'] },
    ),
  )
  // The count is of mails written, so Ann and Cat have 0. Ben's two appearances merge into one
  // person with both roles, in the order they came up.
  expect(
    people.map(
      ({ name, messageCount, roles }) => `${name} ${messageCount} ${[...roles].join('+')}`,
    ),
  ).toEqual(['Zoe 1 sender', 'Ben 1 to+sender', 'Ann 0 cc', 'Cat 0 to'])
})

it('says in short what a thread comes to', () => {
  // The request stands in a quoted line; it is still expected as an action item, without its “>”.
  // The key point ends after the first sentence, whereas the decision keeps the whole line.
  const digest = threadDigest([
    mail({
      body_text: 'We decided to take the oak floor. It is nice.\n> Please send the plan by Friday',
    }),
    mail({ from_name: 'Ben', body_text: 'Sorry, one problem' }),
  ])
  expect(digest).toMatchObject({
    keyPoints: ['We decided to take the oak floor.'],
    decisions: ['We decided to take the oak floor. It is nice.'],
    actionItems: ['Please send the plan by Friday'],
    sentiment: 'mixed',
  })
  // Minutes are counted from the start of Unix time, so the numbers in the list below can be
  // subtracted directly.
  const at = (minutes: number, from_email: string) =>
    mail({ from_email, from_name: from_email, sent_at: new Date(minutes * 60_000).toISOString() })
  // The 45 minutes of b run from the first mail of a at 0, not from the one at 40. The mail of b
  // at 50 adds no second response, and a gets no entry.
  expect(responseTimeStats([at(0, 'a'), at(45, 'b'), at(50, 'b'), at(40, 'a')])).toEqual([
    { from: 'b', avgMinutes: 45, responseCount: 1 },
  ])
})

it('writes a thread down as text and as a page', () => {
  // The first mail lacks a sender's name, the second a sending time and a body, so the text has to
  // fall back to the bare address, to “Draft” and to “(no content)”.
  const all = thread([
    mail({ from_name: null, body_text: '<b>Hi</b>', cc: [ben], attachments: [file('a.pdf')] }),
    mail({ sent_at: null }),
  ])
  const text = threadToText(all)
  expect(text).toContain('From: zoe@x.example\nTo: \nCc: Ben <ben@x.example>\n')
  expect(text).toContain('Date: Draft\n\n(no content)')
  expect(text).toContain('\n\nAttachments: a.pdf\n')
  // Markup typed into a plain body must show up as text on the page, so its angle brackets are
  // escaped.
  expect(threadToHtml(all)).toContain('&lt;b&gt;Hi&lt;/b&gt;')
  // The colon, the brackets, the full stop and the exclamation mark go from a file name; letters,
  // digits and single spaces stay.
  expect([exportName('Q3 report: final (rev. B)!'), exportName('العربية'), exportName('')]).toEqual(
    ['Q3 report final rev B', '', 'thread'],
  )
})

it('finds the contract among the files, and what kind it is', () => {
  // The picture is of no accepted kind, and “menu.pdf” has no word that speaks of a contract, as
  // “Papers” adds nothing either. The second NDA is the same file again, so one result remains.
  const found = detectContractAttachments(
    thread(
      [
        mail({
          attachments: [file('Mutual NDA.pdf'), file('logo.png', 'image/png'), file('menu.pdf')],
        }),
        mail({ attachments: [file('Mutual NDA.pdf')] }),
      ],
      { subject: 'Papers' },
    ),
  )
  expect(found.map(({ attachment }) => attachment.filename)).toEqual(['Mutual NDA.pdf'])
  // A word boundary stands before “employment” but none after “vendor”: “unemployment” is
  // therefore no match, while “vendors” is one.
  const types = [
    ['Mutual NDA.pdf', 'lease'],
    ['agenda.pdf', 'employment agreement'],
    ['x', 'vendors list'],
    ['x', 'unemployment'],
    ['non-disclosure', ''],
  ] as const
  expect(types.map(([name, subject]) => contractTypeFromText(name, subject))).toEqual([
    'nda',
    'employment',
    'vendor',
    'custom',
    'nda',
  ])
  expect([
    contractTitle('Mutual NDA.PDF', ''),
    contractTitle('', 'Papers'),
    contractTitle('', ''),
  ]).toEqual(['Mutual NDA', 'Papers', '(untitled contract)'])
  // Serialised, the document is one line in reading order, so the pattern also checks that the
  // preview comes after the participants.
  expect(JSON.stringify(threadToDocument(thread([], { participant_emails: [] })))).toMatch(
    /Participants: — .*Preview.*Hello/,
  )
})

it('knows who sent a contract, whoever answered since', () => {
  const sent = mail({ id: 'sent', is_sent: true, to: [ben], cc: [ann] })
  const all = { messages: [mail({ id: 'theirs', from_name: null }), sent] }
  // The first address in `to` is taken; Ann, who was just copied, is passed over.
  expect(otherSide(all, { message_id: 'sent' })).toEqual(ben)
  // The sender has no name here, so the address serves as the name too.
  expect(otherSide(all, { message_id: 'theirs' })).toEqual({
    email: 'zoe@x.example',
    name: 'zoe@x.example',
  })
})

it('fills and finds snippets', () => {
  const given = {
    recipientEmail: ' ann@x@y ',
    recipientName: '',
    subject: ' ',
    senderName: 'Ben',
    senderEmail: '',
    now: new Date('2027-01-02T23:59:00Z'),
  }
  // The blank name falls back to the part of the address before its first “@”. toEqual ignores
  // undefined keys, so the blank subject and sender address may be absent or undefined. East of
  // Greenwich 23:59 UTC is already the next day; the expected date is the one in UTC.
  expect(snippetVariables(given)).toEqual({
    first_name: 'ann',
    recipient_name: 'ann',
    recipient_email: 'ann@x@y',
    date: '2027-01-02',
    sender_name: 'Ben',
  })
  const all = [
    ['Subject only', 'intro'],
    ['An intro', ''],
    ['Intro', ''],
    ['Other', ''],
  ].map(([name, subject]) => ({ name: name!, subject: subject! }))
  // The full name ranks first, then a name that contains the word, then a match in the subject;
  // “Other” drops out. The list above starts with the weakest match, so leaving it in order would
  // fail.
  expect(rankSnippets(all, 'INTRO').map(({ name }) => name)).toEqual([
    'Intro',
    'An intro',
    'Subject only',
  ])
})

it('hears how a letter sounds', () => {
  // toEqual compares lists by position, so the order of the suggestions matters as well.
  expect(analyzeTone('URGENT ASAP!!!')).toEqual({
    detected: 'urgent',
    confidence: 80,
    suggestions: ['soften', 'thank', 'exclamations', 'capitals'],
  })
  expect(analyzeTone('')).toEqual({ detected: 'neutral', confidence: 95, suggestions: [] })
  expect(analyzeTone('thank you').suggestions).toEqual([])
})

it.each([
  ['Fine!', 'neutral', 0.3],
  ['See you at noon!!!', 'neutral', 0.5],
  ['See you at noon!!!!', 'positive', 0.62],
  ['Thanks, but this is urgent, there is a problem', 'urgent', 0.65],
  ['Sorry, it is broken and wrong', 'negative', 0.8],
])('hears how "%s" sounds', (text, sentiment, confidence) => {
  const found = messageSentiment(text)
  expect(found.sentiment).toBe(sentiment)
  // The confidence is a sum of decimal fractions, which floating point may miss by a hair;
  // toBeCloseTo allows for that.
  expect(found.confidence).toBeCloseTo(confidence)
})

it('adds a reaction and takes it away again', () => {
  const once = toggleReaction([], '👍')
  expect(once).toEqual([{ emoji: '👍', count: 1, reacted: true }])
  // Taking back the last reaction removes the entry instead of leaving it with a count of 0.
  expect(toggleReaction(once, '👍')).toEqual([])
  // Two others have reacted already, so the mailbox's own reaction joins theirs and makes 3.
  expect(toggleReaction([{ emoji: '👍', count: 2, reacted: false }], '👍')[0]?.count).toBe(3)
})

// A Wednesday.
const now = new Date(2027, 2, 10, 12)
// The Swedish locale writes a local date as year, month and day with hyphens. “March 10th” stays
// in 2027, since its midnight is just twelve hours gone, while “mar 9” began 36 hours ago and
// moves to 2028. “It may rain” has no number after “may” and names no day.
it.each([
  ['On Friday or on 2027-04-01', '2027-04-01'],
  ['2027-13-01, rather next friday', '2027-03-19'],
  ['Mar 3 at ten', '2028-03-03'],
  ['mar 9', '2028-03-09'],
  ['March 10th', '2027-03-10'],
  ['June 2nd, 2029', '2029-06-02'],
  ['Tomorrow?', '2027-03-11'],
  ['We may meet on wed', '2027-03-17'],
  ['next monday', '2027-03-15'],
  ['It may rain', undefined],
])('finds the day in "%s"', (text, day) =>
  expect(detectMeetingDate(text, now)?.date.toLocaleDateString('sv')).toBe(day),
)

// The old signature is exchanged where it closes the letter below its dashes, as in the second
// case. Otherwise the new one is added at the end with dashes of its own.
it.each([
  ['<p>Hi</p>', '', '<p>Hi</p><p>--</p><p>New</p>'],
  ['<p>Hi</p><p>--</p><p>Ann</p>', '<p>Ann</p>', '<p>Hi</p><p>--</p><p>New</p>'],
  // What somebody wrote below it, or after two dashes of their own, stays.
  [
    '<p>--</p><p>Ann</p><p>PS: the key is yours</p>',
    '<p>Ann</p>',
    '<p>--</p><p>Ann</p><p>PS: the key is yours</p><p>--</p><p>New</p>',
  ],
  ['<p>--</p><p>Second part</p>', '', '<p>--</p><p>Second part</p><p>--</p><p>New</p>'],
])('changes the signature of %s and no other word', (html, before, signed) => {
  expect(withSignature(html, before, '<p>New</p>')).toBe(signed)
})
