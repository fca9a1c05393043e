import type { RichNode } from '#lib/richText/document.ts'
import { plainText, wordsIn } from './words.ts'

const stopWords = new Set(
  'the a an is are was were in on at to for of and or but it i we you he she they this that with from by as be has have had not will can do does did'.split(
    ' ',
  ),
)

/** The letters of a word, in whichever script: digits and signs alone are one and the same form. */
const lettersOf = (word: string) => word.toLowerCase().replace(/[^\p{L}\p{M}]/gu, '')

function syllablesIn(word: string): number {
  const letters = word.toLowerCase().replace(/[^a-z]/g, '')
  const groups = letters.match(/[aeiou]+/g)?.length ?? 0
  return Math.max(1, letters.endsWith('e') && groups > 1 ? groups - 1 : groups)
}

const average = (sum: number, count: number) => (count > 0 ? (sum / count).toFixed(1) : '0')

/** How long and how easy to read a text is, by the Flesch formula, and which words it lives on. */
export function analyzeDocumentText(document: RichNode | null | undefined) {
  const text = plainText(document)
  const sentenceCount = text.split(/[.!?]+/).filter((sentence) => sentence.trim()).length
  const words = wordsIn(text)
  const letters = words.reduce((sum, word) => sum + word.length, 0)
  const syllables = words.reduce((sum, word) => sum + syllablesIn(word), 0)
  const score =
    words.length > 0 && sentenceCount > 0
      ? Math.round(
          206.835 - 1.015 * (words.length / sentenceCount) - 84.6 * (syllables / words.length),
        )
      : 0

  const forms = words.map(lettersOf)
  const counts = new Map<string, number>()
  for (const form of forms) {
    if (form.length > 2 && !stopWords.has(form)) counts.set(form, (counts.get(form) ?? 0) + 1)
  }
  return {
    sentenceCount,
    avgWordLength: average(letters, words.length),
    avgSentenceLength: average(words.length, sentenceCount),
    fleschScore: Math.min(100, Math.max(0, score)),
    readabilityLevel:
      score >= 80
        ? 'Easy'
        : score >= 60
          ? 'Standard'
          : score >= 40
            ? 'Difficult'
            : 'Very Difficult',
    topWords: [...counts].sort(([, a], [, b]) => b - a).slice(0, 5),
    uniqueWords: new Set(forms).size,
  }
}
