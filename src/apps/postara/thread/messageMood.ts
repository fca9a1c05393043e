/**
 * Guesses the mood of a mail by counting words and stems in its lower-cased text, so that “thank”
 * also finds “thanks”. Urgency is judged first, then negative, then positive; a text of fewer than
 * three words is neutral at 0.3.
 */
export type Mood = 'positive' | 'negative' | 'urgent' | 'neutral'

const positive = [
  ...['thank', 'great', 'appreciate', 'excellent', 'awesome', 'perfect', 'wonderful', 'happy'],
  ...['glad', 'pleased', 'congratulations', 'well done', 'looking forward'],
]
const negative = [
  ...['sorry', 'unfortunately', 'problem', 'disappoint', 'delay', 'complain', 'terrible'],
  ...['broken', 'wrong', 'frustrat', 'unacceptable', 'failed', 'mistake'],
]
const urgent = ['urgent', 'asap', 'immediately', 'deadline', 'critical', 'emergency', 'right away']

const countIn = (text: string, words: readonly string[]) =>
  words.reduce((sum, word) => sum + text.split(word).length - 1, 0)

/** How a mail sounds, by its words alone, and how sure that is. */
export function messageSentiment(text: string): { sentiment: Mood; confidence: number } {
  const lower = text.toLowerCase()
  if ((lower.match(/\S+/g)?.length ?? 0) < 3) return { sentiment: 'neutral', confidence: 0.3 }
  // Three exclamation marks alone weigh 0.9 and stay below the 1 that “positive” needs; four weigh
  // 1.2 and give a confidence of 0.62.
  const good = countIn(lower, positive) + 0.3 * countIn(lower, ['!'])
  const [bad, pressing] = [countIn(lower, negative), countIn(lower, urgent)]
  const sure = (sentiment: Mood, amount: number) => ({
    sentiment,
    confidence: Math.min(0.95, 0.5 + amount),
  })
  // A single urgent word wins a tie.
  if (pressing >= 2 || (pressing === 1 && pressing >= good && pressing >= bad))
    return sure('urgent', 0.15 * pressing)
  if (bad > good && bad >= 2) return sure('negative', 0.1 * bad)
  if (good > bad && good >= 1) return sure('positive', 0.1 * good)
  return sure('neutral', 0)
}
