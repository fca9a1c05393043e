/*
 * Makes up the figures of a sample mailbox in the shapes that the insights code works with. Daily
 * and hourly mail is generated from a weekly pattern and passed through readFigures, while scores,
 * tips, rings and streaks are written by hand. The health sample joins those fixed values with
 * stats computed from the demo threads. Days are counted back from today, so the generated figures
 * move along with the calendar.
 */
import { addDays, type Day, localToday } from '#lib/day.ts'
import { sum } from '#lib/number.ts'
import { readFigures } from '../insights/figures.ts'
import type { InboxHealth } from '../insights/inboxHealth.ts'
import { productivityStats, type RingScore, type Streak } from '../insights/productivity.ts'
import { demoThreads } from './demoThreads.ts'

/** In place of a query that asks a server. */
export const sample = <T>(data: T) => ({ data, error: null, refetch: () => {} })

/** From Monday on: what a busy mailbox sends and receives on each day of a week. */
const week = [
  [19, 31],
  [18, 27],
  [17, 29],
  [16, 26],
  [15, 24],
  [5, 9],
  [4, 8],
] as const
/** How a day's mail falls on its hours, from eight o'clock on. */
const course = [0.08, 0.16, 0.14, 0.11, 0.05, 0.08, 0.12, 0.11, 0.09, 0.06]

/**
 * Counts Monday as 0 and Sunday as 6, to match the rows of the week table: getDay gives 0 for
 * Sunday, and (0 + 6) % 7 is 6. The time of noon makes the text parse as local time; a bare date
 * would be read as UTC and could fall on the day before.
 */
const weekdayOf = (day: Day) => (new Date(`${day}T12:00:00`).getDay() + 6) % 7

/** The figures of a sample mailbox, every week like the one before. */
export function demoFigures(count: number) {
  // Starts with today and goes back, so a count of 7 covers each weekday once.
  const days = Array.from({ length: count }, (_, ago) => {
    const day = addDays(localToday(), -ago)
    return [day, week[weekdayOf(day)]!] as const
  })
  // An hour row holds the weekday from 1 for Monday, the hour from 8 to 17, and the mail received
  // then over the whole span. The shares in course add up to 1, and count / 7 is the number of
  // weeks: for 28 days, Monday at nine gets 31 * 0.16 * 4 = 19.84, rounded to 20.
  return readFigures({
    sent: sum(days.map(([, [sent]]) => sent)),
    received: sum(days.map(([, [, received]]) => received)),
    answerHours: 2.1,
    days: Object.fromEntries(days),
    hours: week.flatMap(([, received], weekday) =>
      course.map((share, i) => [
        weekday + 1,
        i + 8,
        Math.round((received * share * count) / week.length),
      ]),
    ),
  })
}

/** How a mailbox with some weeks behind it may stand. */
export const demoInboxHealth: InboxHealth & { scores: number[] } = {
  overall: 74,
  categories: [
    { id: 'response', score: 82, description: 'Reply ratio looks healthy', change: 8 },
    {
      id: 'organization',
      score: 68,
      description: '142 unlabeled emails in inbox',
      change: -3,
    },
    { id: 'volume', score: 71, description: 'Inbox count: 89 — goal: under 50', change: 0 },
    { id: 'engagement', score: 85, description: 'Avg reply length is thoughtful', change: 5 },
    {
      id: 'hygiene',
      score: 58,
      description: '34 emails older than 30 days unread',
      change: -7,
    },
    { id: 'security', score: 79, description: '0 suspicious links clicked', change: 2 },
  ],
  tips: [
    {
      id: 't1',
      text: 'Archive 34 old unread emails to boost Inbox Hygiene',
      impact: 'high',
      category: 'hygiene',
    },
    {
      id: 't2',
      text: 'Label 142 unlabeled emails — try auto-label rules',
      impact: 'high',
      category: 'organization',
    },
    {
      id: 't3',
      text: 'Set up 3 more filter rules to auto-sort newsletters',
      impact: 'medium',
      category: 'organization',
    },
    {
      id: 't4',
      text: "Unsubscribe from newsletters you haven't opened in 60 days",
      impact: 'medium',
      category: 'volume',
    },
  ],
  scores: [70, 72, 69, 75, 71, 78, 74],
}

/**
 * Set by hand and not derived from the demo threads, so a change to those leaves the rings as they
 * are.
 */
const demoRings: RingScore[] = [
  { id: 'efficiency', score: 78 },
  { id: 'response', score: 85 },
  { id: 'organization', score: 62 },
]

/**
 * In each streak, current stays below best, as a best run can't be shorter than the one going on.
 */
const demoStreaks: Streak[] = [
  { id: 'inboxZero', current: 3, best: 12 },
  { id: 'fastReplies', current: 7, best: 14 },
  { id: 'allRead', current: 5, best: 9 },
]

/**
 * Only the stats follow the demo threads; the overall score, categories and tips come unchanged
 * from demoInboxHealth.
 */
export function demoHealth() {
  const threads = demoThreads('inbox')
  const counts = {
    threads: threads.length,
    unread: threads.filter(({ is_read }) => !is_read).length,
    unlabeled: threads.filter(({ labels }) => labels.length === 0).length,
    starred: threads.filter(({ is_starred }) => is_starred).length,
    archived: 0,
  }
  // Uses the same scores that the result carries, so the stats and the score history belong
  // together.
  const stats = productivityStats(counts, demoInboxHealth.scores)
  return { ...demoInboxHealth, stats, rings: demoRings, streaks: demoStreaks }
}
