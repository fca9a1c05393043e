// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { rankRecipients } from '../compose/rankRecipients.ts'
import { demoThreads } from '../demo/demoThreads.ts'
import type { MailLabel } from '../records/labels.ts'
import type { MailThread } from '../records/mail.ts'
import { filterAlertMessages } from './alerts.ts'
import { followUpOf, followUpState, formatTimeLeft } from './followUps.ts'
import { dateGroupLabel, groupThreads } from './groupThreads.ts'
import { buildLabelTree, type LabelTreeNode } from './labelTree.ts'
import { parseMailSearchQuery, parseSearchDate, searchWish } from './searchQuery.ts'
import { sendPresets, snoozePresets } from './snoozeTimes.ts'
import { isQuietHour } from './useNewMail.ts'

/** A Wednesday. */
const now = new Date(2027, 0, 13, 10, 25)
/**
 * Swedish formatting gives "2027-01-13 10:25:00" in local time, and the cut drops the seconds.
 * Undefined stays undefined, so a date that can't be read can be compared as well.
 */
const day = (date: Date | undefined) => date?.toLocaleString('sv').slice(0, 16)

// With Wednesday the 13th as now, the week runs from Monday the 11th up to, but not including,
// Monday the 18th. So Sunday the 17th still counts though it lies ahead, and Sunday the 10th
// doesn't.
it.each([
  ['2027-01-13T00:01', 'Today'],
  ['2027-01-12T23:00', 'Yesterday'],
  ['2027-01-11T00:00', 'This Week'],
  ['2027-01-17T23:59', 'This Week'],
  ['2027-01-10T23:59', 'Earlier'],
  ['2027-01-18T00:00', 'Earlier'],
  ['nonsense', 'Earlier'],
])('puts %s under %s', (time, label) => expect(dateGroupLabel(time, now)).toBe(label))

// Thread b is the oldest by a year and still comes first, because the pin is checked before the
// date.
it('lists pinned threads above, and each group in its order', () => {
  const thread = (id: string, listed_at: string, is_pinned = false) =>
    ({ id, listed_at, is_pinned }) as MailThread
  const items = groupThreads(
    [
      thread('a', '2027-01-13T09:00'),
      thread('b', '2026-01-01T09:00', true),
      thread('c', '2027-01-13T08:00'),
    ],
    now,
  )
  expect(
    items.map((item) => (item.type === 'header' ? `${item.label} ${item.count}` : item.thread.id)),
  ).toEqual(['Pinned 1', 'b', 'Today 2', 'a', 'c'])
})

// The rows sit on the limits: 36 / 24 is exactly 1.5, and 24 / 30 is exactly 0.8. At 24 of 24
// nothing is left, which is worded as overdue although the state is still due_soon. An expected
// time of 0 skips the division and gives waiting, while the text rounds 30 hours, or 1.25 days, to
// 1d.
it.each([
  [36, 24, 'overdue', '12h overdue'],
  [24, 30, 'due_soon', '6h left'],
  [24, 24, 'due_soon', '0m overdue'],
  [2, 24, 'waiting', '22h left'],
  [30, 0, 'waiting', '1d overdue'],
])('after %d of %d hours an answer is %s: %s', (hours, expected, state, left) =>
  expect([followUpState(hours, expected), formatTimeLeft(hours, expected)]).toEqual([state, left]),
)

// No fixed time is passed, so followUpOf measures against the real clock. The counts hold only
// while the samples' reminder times move along with it.
it('shows samples of letters in each state', () => {
  const states = demoThreads('reminders').map((thread) => followUpOf(thread)?.state)
  const count = (wanted: string) => states.filter((state) => state === wanted).length
  expect([count('overdue'), count('due_soon'), count('waiting')]).toEqual([4, 2, 2])
})

it('takes operators out of what somebody searches for', () => {
  // "http:" has the shape of an operator but isn't a known name, so it stays among the words.
  // "re:" has no value after it and doesn't match at all. Quotation marks go from an operator's
  // value but stay around plain words.
  expect(parseMailSearchQuery('from:ann "two words" subject:"new roof" http://x re:')).toEqual({
    words: '"two words" http://x re:',
    operators: { from: 'ann', subject: 'new roof' },
  })
  const { operators } = searchWish('larger:2.5mb size:<10 after:2027/01/02 before:soon', now)
  // 2.5 × 1024 × 1024 is 2621440. A size without a unit counts as bytes and keeps its sign, and a
  // day that can't be read becomes empty text.
  expect(operators).toMatchObject({ larger: '2621440', size: '<10', before: '' })
  // The moment is turned back into local time, so the check holds in any time zone.
  expect(day(new Date(operators.after!))).toBe('2027-01-02 00:00')
})

// Weeks begin on Sunday here: Wednesday the 13th goes back 3 days to the 10th, and last week 10
// days to the 3rd. Hyphens and capitals make no difference to the named days.
it.each([
  ['this-week', '2027-01-10 00:00'],
  ['lastweek', '2027-01-03 00:00'],
  ['last-month', '2026-12-01 00:00'],
  ['Yesterday', '2027-01-12 00:00'],
  ['2027/01/05', '2027-01-05 00:00'],
  ['soon', undefined],
])('reads the day %s', (text, wanted) => expect(day(parseSearchDate(text, now))).toBe(wanted))

it('offers times that are still to come', () => {
  const times = (at: Date) => snoozePresets(at).map(({ id, time }) => `${id} ${day(time)}`)
  expect(times(now)).toEqual([
    'laterToday 2027-01-13 13:00',
    'tomorrow 2027-01-14 09:00',
    'thisWeekend 2027-01-16 09:00',
    'nextWeek 2027-01-18 09:00',
  ])
  // On a Monday at 16:00, three hours on would be 19:00, which is capped at 18:00. Next week is a
  // full 7 days away, never the same day.
  expect(times(new Date(2027, 0, 11, 16))).toEqual(
    expect.arrayContaining(['laterToday 2027-01-11 18:00', 'nextWeek 2027-01-18 09:00']),
  )
  // At 19:00 the capped 18:00 has passed, so "laterToday" drops out and three remain.
  expect(times(new Date(2027, 0, 11, 19))).toHaveLength(3)
  expect(day(sendPresets(new Date(2027, 0, 11))[2]?.time)).toBe('2027-01-18 08:00')
})

it('ranks people by how often and how lately they wrote', () => {
  const mail = (
    from_email: string,
    from_name: string | null,
    sent_at: string,
    to: object[] = [],
  ) => ({ from_email, from_name, sent_at, created_at: sent_at, to, cc: null })
  // Ann's two letters differ in capitals and spaces but count as one person, named by the letter
  // that has a name. Neither address from the "to" list is expected in the result.
  const ranked = rankRecipients([
    mail(' Ann@X.example', null, '2027-01-01', [
      { email: 'no address' },
      { email: 'a@b', name: '' },
    ]),
    mail('ann@x.example ', 'Ann Lee', '2027-01-03'),
    mail('ben@x.example', null, '2027-01-02'),
    mail('cat@x.example', null, '2027-01-04'),
  ])
  // The higher count comes first; between equal counts the later letter wins, so cat stands before
  // ben. Without a name, the part before the @ is shown.
  expect(ranked.map(({ email, name, count }) => `${email} ${name} ${count}`)).toEqual([
    'ann@x.example Ann Lee 2',
    'cat@x.example cat 1',
    'ben@x.example ben 1',
  ])
})

it('nests labels below those that are there', () => {
  const names = (nodes: LabelTreeNode[]): unknown[] =>
    nodes.map(({ displayName, depth, children }) => [displayName, depth, ...names(children)])
  const tree = buildLabelTree(
    ['Work / Clients', 'Work', 'Work/Clients/Key', 'Home/Garden', '/ '].map(
      (name) => ({ id: name, name }) as MailLabel,
    ),
  )
  // Depth counts the parts of the name, even at the top: Garden has no "Home" above it and keeps
  // 1. Key looks for a label named exactly "Work/Clients", which "Work / Clients" isn't. A name
  // with no parts is shown as it is.
  expect(names(tree)).toEqual(
    expect.arrayContaining([
      ['/ ', 0],
      ['Garden', 1],
      ['Work', 0, ['Clients', 1]],
      ['Key', 2],
    ]),
  )
})

it('tells of new mail that somebody wants to hear of', () => {
  const mail = (thread_id: string, from_email: string | null, is_read = false) => ({
    thread_id,
    account_id: 'a',
    is_read,
    from_email,
  })
  const prefs = {
    enabled: true,
    mute_until: null,
    only_unread: true,
    muted_senders: [' SPAM@x.example'],
  }
  const options = { mutedThreadIds: new Set(['m']), prefsByAccount: new Map([['a', prefs]]), now }
  const all = [
    mail('m', 'a@x'),
    mail('1', 'spam@x.example '),
    mail('2', null),
    mail('3', 'b@x', true),
    mail('4', 'b@x'),
  ]
  // Dropped are the muted thread, the muted sender despite capitals and spaces, and the read
  // letter. One without a sender still passes.
  expect(filterAlertMessages(all, options).map(({ thread_id }) => thread_id)).toEqual(['2', '4'])
  // At 10:25 the night from 22:00 to 07:00 is over; 23:00 falls in it because a start later than
  // the end wraps past midnight.
  expect([
    isQuietHour(now, '22:00', '07:00'),
    isQuietHour(now, '10:00', '10:30'),
    isQuietHour(new Date(2027, 0, 1, 23), '22:00', '07:00'),
  ]).toEqual([false, true, true])
})
