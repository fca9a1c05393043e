/*
 * Defines the register of references, with its record type and form, and a fixed bank of questions
 * sorted by area. The entries come through companyEntries and are shown and edited, while the bank
 * is a constant that ReferenceCheck only displays. It uses each area as a React key there, so the
 * areas have to stay distinct.
 */
import { Quote } from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import { itemsField, linesField } from '../../parts/listFields.tsx'
import { choicesOf } from '../../parts/looks.ts'
import { companyEntries } from '../../records/entries.ts'
import { REFERENCE_TYPES } from './referenceTypes.ts'

/** Somebody who vouches for the founders. */
export interface FounderReference {
  id: string
  name: string
  title: string
  company: string
  /**
   * A key of REFERENCE_TYPES, though the type allows any string. For an unknown one the brief
   * prints the key itself.
   */
  category: string
  relationship: string
  /**
   * Zero drops the years from the line of facts in ReferenceCheck, while the brief prints "Years
   * Known: 0".
   */
  yearsKnown: number
  contactMethod: string
  briefingNotes: string
  /**
   * Typed as present, but the form doesn't require it, so referenceBrief puts an empty list where
   * it is missing.
   */
  talkingPoints: string[]
  /**
   * In the brief each pair becomes a "Q:" line with the framing on the line below, after an arrow.
   */
  anticipatedQuestions: { question: string; suggestedFraming: string }[]
  /**
   * Listed under "Not to speak of" in the opened entry and under "DO NOT DISCUSS:" in the brief.
   */
  doNots: string[]
  proTip: string
}

/**
 * Only the name is required, which is why the entry and the brief both guard against empty fields.
 * The keys passed to itemsField have to match the properties of an item in `anticipatedQuestions`,
 * and its last argument names the list itself. 'client' must remain a key of REFERENCE_TYPES.
 */
export const references = defineRegister({
  id: 'reference',
  noun: 'reference',
  icon: Quote,
  hint: 'The people whom investors will call about you, each with what they should know.',
  records: companyEntries<FounderReference>('reference'),
  fields: [
    { key: 'name', label: 'Name', required: true },
    { key: 'title', label: 'Role' },
    { key: 'company', label: 'Company' },
    {
      key: 'category',
      label: 'Category',
      kind: 'choice',
      choices: choicesOf(REFERENCE_TYPES),
      initial: 'client',
    },
    { key: 'relationship', label: 'How they know you', isWide: true },
    { key: 'yearsKnown', label: 'For how many years', kind: 'decimal' },
    { key: 'contactMethod', label: 'How to reach them' },
    { key: 'briefingNotes', label: 'What to tell them', kind: 'long' },
    linesField({ key: 'talkingPoints', label: 'What they should stress' }),
    itemsField(
      'Question',
      [
        { key: 'question', label: 'What they may be asked' },
        { key: 'suggestedFraming', label: 'How to frame it' },
      ],
      { key: 'anticipatedQuestions', label: 'Questions to expect' },
    ),
    linesField({ key: 'doNots', label: 'What not to speak of' }),
    { key: 'proTip', label: 'A tip', isWide: true },
  ],
})

/** What investors typically ask somebody's references. */
export const REFERENCE_QUESTION_BANK = [
  {
    area: 'Leadership',
    questions: [
      'How do they decide when the facts are thin?',
      'Who would follow them to another company?',
      'What do they do when somebody disagrees?',
      'What do they still have to learn?',
    ],
  },
  {
    area: 'Execution',
    questions: [
      'What did they promise you, and what came of it?',
      'How fast do they notice that something doesn’t work?',
      'Which deadline did they miss, and why?',
      'What would not exist without them?',
    ],
  },
  {
    area: 'Team',
    questions: [
      'Whom did they hire best, and whom worst?',
      'How do they let people go?',
      'Why do people stay?',
      'How do the founders get along on a bad day?',
    ],
  },
  {
    area: 'Integrity',
    questions: [
      'Did they ever keep bad news from you?',
      'Would you lend them your own money?',
      'How do they speak of those who left?',
      'What did they do when nobody would have noticed?',
    ],
  },
  {
    area: 'Market',
    questions: [
      'What do they see in this market that others don’t?',
      'Why do customers choose them?',
      'Who worries them, and who should?',
      'Would you buy from them again?',
    ],
  },
] as const
