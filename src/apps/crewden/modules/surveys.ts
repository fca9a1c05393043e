/*
 * Declares surveys whose questions are kept together in one data field, edited through a list
 * input.
 */
import { FileQuestion } from 'lucide-react'
import { listInput } from '../parts/dataInputs.tsx'
import { choice, data, defineModule, flag, long, text } from '../records/module.ts'

export default defineModule({
  table: 'crewden_surveys',
  noun: 'survey',
  icon: FileQuestion,
  hint: 'What you ask people. Results are typed in under Engagement or Sentiment.',
  right: 'hr',
  people: [],
  messages: { added: 'Survey created', refused: 'Failed to create survey' },
  fields: [
    text('title', { required: true }),
    long('description'),
    choice('category', 'engagement satisfaction onboarding exit culture benefits'),
    flag('is_anonymous', { label: 'Anonymous', initial: true }),
    data('questions', {
      // Returning undefined means no objection, and a string is the complaint. This is a plain
      // truthiness test, so a missing value is refused but the questions are not counted.
      check: (questions) => (questions ? undefined : 'Add at least one question'),
      input: listInput('question'),
    }),
  ],
})
