/** By which words a tone is known, and how much each of them says. */
const tones = {
  urgent: [2, 'asap urgent deadline immediately critical eod time-sensitive'.split(' ')],
  friendly: [1.5, 'thanks appreciate great awesome love happy glad hope'.split(' ')],
  empathetic: [2, 'sorry understand unfortunately apologize difficult challenging'.split(' ')],
  professional: [
    1.5,
    ['regarding', 'attached', 'per our', 'in accordance', 'hereby', 'please find'],
  ],
} as const

export type DetectedTone = keyof typeof tones | 'neutral'
export type ToneAdvice = 'soften' | 'thank' | 'breaks' | 'exclamations' | 'capitals'

/** How a letter sounds, and what would make it sound better. */
export function analyzeTone(text: string) {
  // The listed words are in lower case, so the text has to be as well.
  const plain = text.toLowerCase()
  const scores = Object.entries(tones).map(([tone, [weight, words]]) => ({
    tone: tone as DetectedTone,
    score: weight * words.filter((word) => plain.includes(word)).length,
  }))
  // Neutral is the floor: it wins when no listed word is found, loses to a single one (at least
  // 1.5), and keeps the sum above zero for the division below.
  scores.push({ tone: 'neutral', score: 1 })
  const sum = scores.reduce((whole, { score }) => whole + score, 0)
  // Only a higher score replaces the first, so a tie goes to the tone listed earlier: one friendly
  // and one professional word give friendly.
  const best = scores.reduce((first, each) => (each.score > first.score ? each : first))
  // Urgent has weight 2, so "soften" needs two different urgent words.
  const advice: [ToneAdvice, boolean][] = [
    ['soften', best.tone === 'urgent' && best.score > 2],
    ['thank', !/thank|please/.test(plain)],
    ['breaks', text.length > 200 && !text.includes('\n\n')],
    ['exclamations', (text.match(/!/g)?.length ?? 0) >= 3],
    ['capitals', text.length > 10 && text === text.toUpperCase()],
  ]
  // "Urgent, asap, thanks" scores urgent 4, friendly 1.5 and neutral 1, so the confidence is 4 /
  // 6.5, or 62. Neutral alone would be 100 and is capped at 95.
  return {
    detected: best.tone,
    confidence: Math.min(95, Math.round((best.score / sum) * 100)),
    suggestions: text ? advice.filter(([, isMeant]) => isMeant).map(([name]) => name) : [],
  }
}
