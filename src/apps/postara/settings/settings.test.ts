/*
 * Pins down the validators of the settings together with pure calculations from accounts, insights
 * and sequences. Helpers build a valid input and let a case override parts of it, so each row
 * shows just what is wrong. Moments that matter are passed in as fixed values, which keeps the
 * results independent of the day the tests run.
 */
import { expect, it } from 'vitest'
import { buildImapConfig, guessServers, type ImapForm } from '../accounts/imapConfig.ts'
import {
  computeInboxHealth,
  relationshipScore,
  streakOf,
  unbrokenScores,
} from '../insights/inboxHealth.ts'
import { contactMoods } from '../insights/moods.ts'
import { bestWindow, focusWindows, productivityStats } from '../insights/productivity.ts'
import { keywordWeights, summarizeToday } from '../insights/today.ts'
import { type MailSequence, sequenceStatus, summarizeSequences } from '../sequences/sequences.ts'
import {
  validateBlockPattern,
  validateFilter,
  validateSnippet,
  validateVacationResponder,
} from './validation.ts'

/**
 * Valid as it stands: called with an empty object it yields no messages, so any message comes from
 * the override.
 */
const snippet = (more: object) => validateSnippet({ name: 'A', body: 'b', ...more })
const vacation = (more: object) =>
  validateVacationResponder({
    body_html: 'Away',
    subject: '',
    starts_at: '',
    ends_at: '',
    throttle_per_sender_hours: 1,
    ...more,
  })
const filter = (more: object) =>
  validateFilter({
    name: 'A',
    conditions: [{ field: 'subject', operator: 'contains', value: 'x' }],
    actions: [{ type: 'archive' }],
    ...more,
  })

// The validators run while the table is built; the test itself only compares. toEqual also fixes
// the order of the messages. The rows cover the edges: a snippet may keep its own name, an end
// equal to the start passes while one minute earlier fails, a condition of spaces doesn't count,
// and of two incomplete actions just the first is named.
it.each([
  [snippet({}), []],
  [snippet({ name: ' ', body: ' ' }), ['Name is required', 'Body is required']],
  [snippet({ body: 'x'.repeat(20_001) }), ['Body must be 20,000 characters or fewer']],
  [
    snippet({ name: 'INTRO', existing: [{ id: '1', name: 'Intro' }] }),
    ['A snippet with that name already exists'],
  ],
  [snippet({ name: 'INTRO', existing: [{ id: '1', name: 'Intro' }], ignoreId: '1' }), []],
  [validateBlockPattern('  ', 'domain'), ['Pattern is required']],
  [validateBlockPattern('@X.example', 'domain'), []],
  [validateBlockPattern('x.example', 'email'), ['Enter a valid email address']],
  [
    vacation({ body_html: ' ', throttle_per_sender_hours: 8761 }),
    ['Message body is required', 'Throttle must be between 0 and 8760 hours'],
  ],
  [
    vacation({ starts_at: '2027-01-02T10:00', ends_at: '2027-01-02T09:59' }),
    ['End date must be after start date'],
  ],
  [vacation({ starts_at: '2027-01-02T10:00', ends_at: '2027-01-02T10:00' }), []],
  [
    filter({ name: '', conditions: [{ value: ' ' }], actions: [] }),
    ['Filter name is required', 'Add at least one condition', 'Add at least one action'],
  ],
  [
    filter({ actions: [{ type: 'label' }, { type: 'forward' }] }),
    ['Label action needs a label name'],
  ],
])('finds what is wrong (%#)', (found, wanted) => expect(found).toEqual(wanted))

it('asks for both servers, and knows what most people leave out', () => {
  const form: ImapForm = {
    email: ' ann@x.example ',
    displayName: ' ',
    imapHost: 'imap.x',
    imapPort: '993',
    imapSecure: true,
    imapUsername: '',
    smtpHost: 'smtp.x',
    smtpPort: '465',
    smtpSecure: true,
    smtpUsername: '',
    password: 'p',
    separateSmtpPassword: false,
    smtpPassword: 'q',
  }
  // A blank SMTP user falls back to the trimmed address, and the separate password "q" is ignored
  // while its switch is off.
  expect(buildImapConfig(form)).toMatchObject({
    email: 'ann@x.example',
    smtp: { username: 'ann@x.example', password: 'p' },
  })
  expect(buildImapConfig({ ...form, separateSmtpPassword: true })?.smtp.password).toBe('q')
  // Ports just outside 1 to 65535, a port that isn't a number, and a missing password each give no
  // config at all.
  for (const wrong of [
    { imapPort: '0' },
    { smtpPort: '65536' },
    { imapPort: 'x' },
    { password: '' },
  ]) {
    expect(buildImapConfig({ ...form, ...wrong })).toBeUndefined()
  }
  // Without a domain after the @ there is nothing to build a host name from.
  expect([guessServers('a@firm.example')?.imapHost, guessServers('a@')]).toEqual([
    'imap.firm.example',
    undefined,
  ])
})

it('grades an inbox', () => {
  const none = { threads: 0, unread: 0, stale: 0, unlabeled: 0, starred: 0 }
  // An empty inbox scores 94, not 100. toMatchObject compares array lengths, so this also says
  // that there is exactly one tip.
  expect(computeInboxHealth(none)).toMatchObject({ overall: 94, tips: [{ id: 'tip-zen' }] })
  const full = computeInboxHealth({
    threads: 120,
    unread: 25,
    stale: 21,
    unlabeled: 120,
    starred: 0,
  })
  // High impact comes before medium, whatever caused the tip.
  expect(full.tips.map(({ id, impact }) => `${id} ${impact}`)).toEqual([
    'tip-hygiene high',
    'tip-organization high',
    'tip-volume high',
    'tip-response medium',
  ])
})

it('finds nobody close who never got an answer', () => {
  const now = Date.parse('2027-01-02T12:00:00Z')
  const score = (sent: number, received: number, last_at = '2027-01-02') =>
    relationshipScore({ sent, received, last_at }, now)
  // With nothing sent, 500 received messages keep the score as low as one does: under 20.
  expect([score(0, 500), score(0, 1)].every((found) => found < 20)).toBe(true)
  expect(score(20, 20)).toBeGreaterThan(80)
  // The same traffic, last seen a year earlier, has to score lower.
  expect(score(20, 20, '2026-01-02')).toBeLessThan(score(20, 20))
})

it('sums up sequences', () => {
  const counts = { steps: 1, enrolled: 0, active: 0 }
  // No one enrolled yet still counts as active. With two enrolled and none active it is completed,
  // and without steps it is a draft.
  expect(sequenceStatus({ is_active: true }, counts)).toBe('active')
  expect(sequenceStatus({ is_active: true }, { ...counts, enrolled: 2 })).toBe('completed')
  expect(sequenceStatus({ is_active: true }, { ...counts, steps: 0 })).toBe('draft')
  const people = ['replied', 'completed', 'completed'].map((status) => ({
    sequence_id: 's',
    status,
  }))
  const [summary] = summarizeSequences(
    [{ id: 's', is_active: false } as MailSequence],
    [{ sequence_id: 's' }],
    people,
  )
  // One reply among three people is 33.3 percent. Completion is 100 because the one who replied
  // counts as finished too.
  expect(summary).toMatchObject({ status: 'paused', replyRatePct: 33.3, completionPct: 100 })
})

it('counts the good days up to today, without those that nobody saw', () => {
  // Counted from the end: 95 and 80 are good, 70 stops the run, giving 2. A last day of 79 gives
  // 0, so 80 is the lowest good score.
  expect([[90, 85, 70, 80, 95], [], [90], [95, 79]].map(streakOf)).toEqual([2, 0, 1, 0])
  const scores = new Map([
    ['2027-02-26', 90],
    ['2027-02-28', 91],
    ['2027-03-01', 92],
  ])
  // 27 February is missing, so the 90 from the 26th is cut off although it was a good day; 28
  // February and 1 March are neighbours in 2027.
  expect(unbrokenScores(scores, '2027-03-01')).toEqual([91, 92])
})

it('counts points, days in a row and what was reached', () => {
  const counts = { threads: 40, unread: 0, starred: 5, unlabeled: 10, archived: 30 }
  // 40 read, 10 for stars, 90 for labels, 150 for what was put away.
  const stats = productivityStats(counts, [90, 85, 70, 80, 95])
  // Level 2 runs from 100 to 300 points; 290 is 190 of those 200, hence the 95 percent below.
  expect(stats).toMatchObject({ totalXp: 290, level: 2, xpForCurrent: 100, xpForNext: 300 })
  expect([stats.streakDays, stats.progressPct]).toEqual([2, 95])
  const reached = stats.achievements.filter(({ isUnlocked }) => isUnlocked).map(({ id }) => id)
  expect(reached).toEqual(['inboxZero', 'tidy'])
  const busyMornings = [
    [1, 9, 30],
    [6, 18, 500],
  ] as const
  expect(bestWindow(focusWindows(busyMornings))?.id).toBe('evening')
})

it('sums up a day, the words of a mailbox, and how people sound', () => {
  // Built from local parts, so "today" means the same day in any zone: 15:00 on 2 January. The
  // thread from 20 hours earlier falls on 1 January and isn't counted.
  const now = new Date(2027, 0, 2, 15)
  const thread = (hours: number, email: string, more: object = {}) => ({
    last_message_at: new Date(now.getTime() - hours * 3_600_000).toISOString(),
    participant_emails: [email],
    is_read: false,
    is_starred: false,
    ai_priority: 'normal',
    category: null,
    ...more,
  })
  const today = summarizeToday(
    [thread(1, 'zoe@x.example'), thread(2, ' Ben@x.example'), thread(20, 'old@x.example')],
    now,
  )
  expect(today).toMatchObject({ total: 2, unread: 2, topCategory: { name: 'primary', count: 2 } })
  // Names come from the trimmed address with a capital first letter. Both have one thread, and Ben
  // comes first although Zoe's thread leads the input.
  expect(today.topSenders.map(({ name }) => name)).toEqual(['Ben', 'Zoe'])
  const weights = keywordWeights([{ subject: 'Roof, roof!', snippet: 'A roof by us' }])
  // Case and punctuation don't split a word, and "a", "by" and "us" are dropped.
  expect([...weights]).toEqual([['roof', 5]])
  const heard = [80, 60, -20, 0].map((score) => ({ email: 'A@x.example', name: 'A', score }))
  // The average is (80 + 60 - 20 + 0) / 4 = 30. The trend is up because the earlier entries in the
  // list count as the newer ones.
  expect(contactMoods(heard)).toMatchObject([{ avgScore: 30, total: 4, trend: 'up' }])
})
