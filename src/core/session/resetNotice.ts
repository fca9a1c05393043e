import { keptLetterText } from '#core/data/keptLetters.ts'
import type { Tone } from '#core/ui/Notice.tsx'

/** What became of the letter with the reset link. */
export function resetNotice(answer: unknown): { tone: Tone; text: string } {
  const kept = keptLetterText(answer)
  return kept
    ? { tone: 'info', text: kept }
    : { tone: 'success', text: 'Password reset email sent.' }
}
