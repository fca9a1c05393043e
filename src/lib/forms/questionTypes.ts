/*
 * Holds the catalogue of question kinds and makes new questions from it. A map built from the list
 * once, at load, serves the lookups of label, group and starting values by type id. An id that the
 * catalogue lacks still works: it gets a label made from its own words, the group "other" and no
 * starting values.
 */
import type { FormQuestion } from './form.ts'

/** Groups of types, each marked by its colour. */
export type TypeGroup = 'screens' | 'contact' | 'choice' | 'scales' | 'text' | 'other'

export interface QuestionType {
  type: string
  label: string
  group: TypeGroup
  /** What a new one begins with. */
  start: Partial<FormQuestion>
}

/**
 * Several entries below share this one array, so it must not be changed in place; a new question
 * gets its own copy.
 */
const options = ['Option 1', 'Option 2']

const type = (
  id: string,
  label: string,
  group: TypeGroup,
  start: Partial<FormQuestion> = {},
): QuestionType => ({ type: id, label, group, start })

/** Every kind of question and screen, in the order in which the builder offers them. */
export const questionTypes: readonly QuestionType[] = [
  type('short_text', 'Short text', 'text'),
  type('long_text', 'Long text', 'text'),
  type('multiple_choice', 'Multiple choice', 'choice', { options }),
  type('checkbox', 'Checkboxes', 'choice', { options }),
  type('dropdown', 'Dropdown', 'choice', { options }),
  type('picture_choice', 'Picture choice', 'choice', { options: ['Choice 1', 'Choice 2'] }),
  type('yes_no', 'Yes or no', 'choice'),
  type('legal', 'Terms to accept', 'choice', { required: true }),
  type('rating', 'Rating', 'scales'),
  type('scale', 'Scale', 'scales'),
  type('nps', 'Likelihood (NPS)', 'scales', {
    title: 'How likely are you to recommend us to a friend or colleague?',
  }),
  type('ranking', 'Ranking', 'scales', { options }),
  type('matrix', 'Matrix', 'scales', {
    validation: {
      matrixRows: ['Row 1', 'Row 2'],
      matrixColumns: ['Column 1', 'Column 2', 'Column 3'],
    },
  }),
  type('contact_info', 'Contact', 'contact'),
  type('email', 'Email', 'contact'),
  type('phone', 'Phone', 'contact'),
  type('address', 'Address', 'contact'),
  type('url', 'Web address', 'contact'),
  type('number', 'Number', 'other'),
  type('date', 'Date', 'other'),
  type('time', 'Time', 'other'),
  type('file_upload', 'File', 'other'),
  type('signature', 'Signature', 'other'),
  type('payment', 'Payment', 'other'),
  type('statement', 'Statement', 'screens'),
  type('section', 'Section', 'screens'),
  type('welcome', 'Welcome screen', 'screens', { title: 'Welcome' }),
  type('thankyou', 'Thank-you screen', 'screens', { title: 'Thank you!' }),
]

const byType = new Map(questionTypes.map((each) => [each.type, each]))

/** "multiple_choice" as people read it: "Multiple Choice". */
export const typeWords = (id: string): string =>
  id.replaceAll('_', ' ').replace(/(^|\s)\S/g, (letter) => letter.toUpperCase())

export const typeLabel = (id: string): string => byType.get(id)?.label ?? typeWords(id)
export const typeGroup = (id: string): TypeGroup => byType.get(id)?.group ?? 'other'

/**
 * Later spreads win: the blank title and false `required` give way to the type's start, that to
 * `given`, while `id` and `type` can't be overridden. So "legal" begins as required unless `given`
 * says otherwise. The clone keeps edits to one question's options or validation out of the
 * catalogue; for an unknown type it is undefined, and spreading that adds nothing.
 */
export const newQuestion = (id: string, given: Partial<FormQuestion> = {}): FormQuestion => ({
  title: '',
  required: false,
  ...structuredClone(byType.get(id)?.start),
  ...given,
  id: crypto.randomUUID().slice(0, 12),
  type: id,
})
