import type { MailMessage } from '../records/mail.ts'

const decisionPhrases = [
  'decided',
  'agreed',
  'confirmed',
  'approved',
  "let's go with",
  "we'll",
  'plan is to',
  'final decision',
  'going forward',
]
const actionPhrases = [
  ...[
    'please',
    'could you',
    'can you',
    'need to',
    'will do',
    'action item',
    'todo',
    'follow-up',
    'follow up',
    'send me',
    'let me know',
  ],
  ...['monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'tomorrow', 'eod', 'end of'].map(
    (day) => `by ${day}`,
  ),
]
const positiveWords = [
  'great',
  'thanks',
  'thank you',
  'excellent',
  'awesome',
  'perfect',
  'love',
  'happy',
  'glad',
  'appreciate',
]
const negativeWords = [
  'issue',
  'problem',
  'concern',
  'unfortunately',
  'sorry',
  'delay',
  'failed',
  'error',
  'bug',
  'broken',
]

const countIn = (text: string, words: readonly string[]) =>
  words.reduce((sum, word) => sum + text.split(word).length - 1, 0)

const linesWith = (bodies: readonly string[], phrases: readonly string[], most: number) =>
  bodies
    .flatMap((body) => body.split('\n'))
    .filter(
      (line) =>
        line.trim().length > 15 && phrases.some((phrase) => line.toLowerCase().includes(phrase)),
    )
    .slice(0, most)
    .map((line) => line.trim().replace(/^>\s*/, '').trim().slice(0, 120))

/** The point of a mail: its first sentence, or its beginning. */
function pointOf(body: string): string {
  const own = body.replace(/^>.*$/gm, '').trim()
  return (/^[^.!?\n]{10,120}[.!?]?/.exec(own)?.[0] ?? own.slice(0, 100)).trim()
}

/** What a longer conversation comes to, by its words alone. */
export function threadDigest(
  messages: readonly Pick<MailMessage, 'body_text' | 'from_name' | 'from_email'>[],
) {
  const bodies = messages.map(({ body_text }) => body_text ?? '').filter(Boolean)
  const points = new Set(
    bodies
      .filter((body) => body.trim().length > 20)
      .map(pointOf)
      .filter(Boolean),
  )
  if (points.size === 0 && bodies[0]) points.add(bodies[0].slice(0, 100).trim())
  const all = bodies.join('\n').toLowerCase()
  const [positive, negative] = [countIn(all, positiveWords), countIn(all, negativeWords)]
  return {
    keyPoints: [...points].slice(0, 4),
    decisions: linesWith(bodies, decisionPhrases, 3),
    actionItems: linesWith(bodies, actionPhrases, 4),
    participants: [
      ...new Set(messages.map(({ from_name, from_email }) => from_name || from_email)),
    ],
    sentiment: positive > 2 * negative ? 'positive' : negative > 2 * positive ? 'mixed' : 'neutral',
    messageCount: messages.length,
    wordCount: bodies.reduce((sum, body) => sum + (body.match(/\S+/g)?.length ?? 0), 0),
  } as const
}

/** How long each took to answer the one before, in the order in which they first did. */
export function responseTimeStats(
  messages: readonly Pick<MailMessage, 'from_email' | 'from_name' | 'sent_at'>[],
) {
  const gaps = new Map<string, number[]>()
  for (const [at, message] of messages.entries()) {
    const before = messages[at - 1]
    if (!before?.sent_at || !message.sent_at || before.from_email === message.from_email) continue
    const gap = (Date.parse(message.sent_at) - Date.parse(before.sent_at)) / 60_000
    if (gap < 0) continue
    const from = message.from_name || message.from_email
    gaps.set(from, [...(gaps.get(from) ?? []), gap])
  }
  return [...gaps].map(([from, all]) => ({
    from,
    avgMinutes: Math.round(all.reduce((sum, gap) => sum + gap, 0) / all.length),
    responseCount: all.length,
  }))
}

export const responseSpeed = (minutes: number) =>
  minutes < 30 ? 'fast' : minutes < 120 ? 'good' : minutes < 1440 ? 'moderate' : 'slow'
