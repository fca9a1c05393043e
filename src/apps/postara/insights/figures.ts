/*
 * Builds the two queries behind the insights and turns their loosely typed database answers into
 * checked values. figuresQuery passes its answer through readFigures, which gives mail counts,
 * hours and people. healthQuery grades the inbox from its counts, sends off the new score to be
 * kept, and merges it with the earlier ones, from which productivityStats then works out the
 * streak.
 */
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { utcToday } from '#lib/day.ts'
import { isObject, readList, readNumber, readObject, readText } from '#lib/read.ts'
import { computeInboxHealth, unbrokenScores } from './inboxHealth.ts'
import { productivityStats, type RingScore, type Streak } from './productivity.ts'

/**
 * Keeps "not known" apart from 0, which would read as an instant answer.
 */
const optional = (value: unknown) => (typeof value === 'number' ? value : null)

/**
 * Takes the answer as unknown and gives each field a fallback, so that callers needn't check for
 * missing ones. Entries of people that aren't objects are dropped.
 */
export function readFigures(value: unknown) {
  const found = readObject(value)
  return {
    sent: readNumber(found.sent, 0),
    received: readNumber(found.received, 0),
    answerHours: optional(found.answerHours),
    days: new Map(
      Object.entries(readObject(found.days)).map(([day, counts]) => {
        // Each day holds a pair in the order sent, received; swapping the two would go unnoticed
        // by the types.
        const [sent, received] = readList(counts)
        return [day, { sent: readNumber(sent, 0), received: readNumber(received, 0) }]
      }),
    ),
    hours: readList(found.hours).map(
      (each) =>
        readList(each).map((n) => readNumber(n, 0)) as [
          weekday: number,
          hour: number,
          count: number,
        ],
    ),
    people: readList(found.people)
      .filter(isObject)
      .map((person) => ({
        email: readText(person.email, ''),
        name: readText(person.name, ''),
        sent: readNumber(person.sent, 0),
        received: readNumber(person.received, 0),
        last_at: readText(person.last_at, ''),
        theirHours: optional(person.theirHours),
        yourHours: optional(person.yourHours),
      })),
  }
}

/** What a mailbox did in the last days, counted by the database. */
export const figuresQuery = (accountId: string | null, days: number) =>
  tableQuery({
    key: ['postara', 'figures', accountId, days],
    tables: [],
    enabled: accountId !== null,
    staleTime: 60_000,
    read: async () => {
      // The time zone of the browser goes along with the request, as the database can't know it by
      // itself.
      const zone = Intl.DateTimeFormat().resolvedOptions().timeZone
      const asked = { p_account_id: accountId!, p_days: days, p_zone: zone }
      return readFigures(await callDatabase('postara_figures', asked))
    },
  })

export const healthQuery = (accountId: string | null) =>
  tableQuery({
    key: ['postara', 'inbox-health', accountId],
    tables: ['postara_threads'],
    enabled: accountId !== null,
    staleTime: 60_000,
    // The counts must be graded first, since the score to keep, the rings and the stats all build
    // on the result. With every count at 0 the overall score is 94, from (100 + 100 + 100 + 80 +
    // 100 + 85) / 6.
    read: async () => {
      const asked = { p_account_id: accountId! }
      const found = readObject(await callDatabase('postara_health', asked))
      const count = (name: string) => readNumber(found[name], 0)
      const counts = {
        threads: count('threads'),
        unread: count('unread'),
        stale: count('stale'),
        unlabeled: count('unlabeled'),
        starred: count('starred'),
        archived: count('archived'),
      }
      const health = computeInboxHealth(counts)
      // Nothing waits for this call, and its failure is swallowed, so the health still shows when
      // the score can't be kept.
      void callDatabase('postara_keep_score', { ...asked, p_score: health.overall }).catch(() => {})
      const scores = new Map(
        readList(found.scores)
          .filter(isObject)
          .map(({ day, score }) => [readText(day, ''), readNumber(score, 0)]),
      )
      const today = utcToday()
      // Puts the fresh score in place of one already read for today. Without an entry for today,
      // unbrokenScores would stop at once and return an empty list, and the streak would be 0.
      scores.set(today, health.overall)
      // Relies on computeInboxHealth listing response first and organization second; a new order
      // there would mix up the rings.
      const [response, organization] = health.categories
      const rings: RingScore[] = [
        { id: 'efficiency', score: health.overall },
        { id: 'response', score: response!.score },
        { id: 'organization', score: organization!.score },
      ]
      // How long each of them went on, nobody keeps.
      const streaks: Streak[] = []
      return {
        ...health,
        rings,
        streaks,
        scores: [...scores.values()],
        // Nobody knows how the mailbox was on a day without a look at it.
        stats: productivityStats(counts, unbrokenScores(scores, today)),
      }
    },
  })
