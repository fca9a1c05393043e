/*
 * Turns a reference's record into plain text, one array item after another joined by line breaks.
 * Headings stay even where nothing stands below them.
 */
import type { FounderReference } from './references.ts'
import { REFERENCE_TYPES } from './referenceTypes.ts'

/**
 * Puts an empty list where one is missing, as calling `map` on undefined would throw.
 */
const whole = (reference: FounderReference): FounderReference => ({
  ...reference,
  talkingPoints: reference.talkingPoints ?? [],
  anticipatedQuestions: reference.anticipatedQuestions ?? [],
  doNots: reference.doNots ?? [],
})

/** A reference's record as a text to send to them. */
export function referenceBrief(given: FounderReference): string {
  const reference = whole(given)
  // With `??` a 0 stays 0, while null and undefined become an empty text.
  const text = (value: string | number | null | undefined) => value ?? ''
  // A category without a look is printed as stored. relations.test.ts compares the whole text,
  // blank lines included.
  return [
    `REFERENCE BRIEF: ${reference.name}`,
    `${text(reference.title)} — ${text(reference.company)}`,
    `Category: ${REFERENCE_TYPES[reference.category]?.label ?? text(reference.category)}`,
    `Relationship: ${text(reference.relationship)}`,
    `Years Known: ${text(reference.yearsKnown)}`,
    `Contact: ${text(reference.contactMethod)}`,
    '',
    'BRIEFING NOTES:',
    text(reference.briefingNotes),
    '',
    'KEY TALKING POINTS:',
    ...reference.talkingPoints.map((point, i) => `${i + 1}. ${point}`),
    '',
    'ANTICIPATED QUESTIONS:',
    ...reference.anticipatedQuestions.map(
      ({ question, suggestedFraming }) => `Q: ${question}\n   → ${suggestedFraming}`,
    ),
    '',
    'DO NOT DISCUSS:',
    ...reference.doNots.map((topic) => `\u26a0\ufe0f ${topic}`),
    '',
    `PRO TIP: ${text(reference.proTip)}`,
  ].join('\n')
}
