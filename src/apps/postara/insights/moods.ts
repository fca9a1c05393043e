/*
 * Turns the mood of a text into a number, and the numbers of many mails into an average and a
 * trend for each sender.
 */
import { type Mood, messageSentiment } from '../thread/messageMood.ts'

const signs: Record<Mood, number> = { positive: 100, neutral: 0, urgent: -50, negative: -100 }

/** How a text sounds, from -100 to 100. */
export function moodScore(text: string) {
  // Confidence scales the sign: urgent at 0.8 gives -40, which moodOfScore calls negative, as
  // neutral ends at -20.
  const { sentiment, confidence } = messageSentiment(text)
  return { mood: sentiment, score: Math.round(signs[sentiment] * confidence) }
}

export const moodOfScore = (score: number) =>
  score >= 50 ? 'positive' : score >= -20 ? 'neutral' : 'negative'

const average = (scores: readonly number[]) =>
  scores.length === 0 ? 0 : scores.reduce((sum, score) => sum + score, 0) / scores.length

interface Scored {
  email: string
  name: string
  score: number
}

/** How each sender sounds over several mails, the newest first, and whether that has changed. */
export const contactMoods = (mails: readonly Scored[]) =>
  [...Map.groupBy(mails, ({ email }) => email.toLowerCase())]
    .map(([email, own]) => {
      const scores = own.map(({ score }) => score)
      const half = Math.floor(scores.length / 2)
      // Compares the newer half with the older and leaves out the middle of an odd number: 60, 0,
      // 20 gives 60 - 20 = 40, so "up". A single mail has no halves and stays flat.
      const change = half === 0 ? 0 : average(scores.slice(0, half)) - average(scores.slice(-half))
      return {
        email,
        name: own[0]!.name,
        avgScore: Math.round(average(scores)),
        total: own.length,
        trend: change > 10 ? 'up' : change < -10 ? 'down' : 'flat',
      } as const
    })
    .sort((a, b) => b.total - a.total || a.email.localeCompare(b.email))
