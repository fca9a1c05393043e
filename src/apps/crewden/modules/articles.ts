/*
 * Describes the articles of the shared knowledge base, each with an author, a kind, a topic and
 * its text.
 */
import { LibraryBig } from 'lucide-react'
import { choice, defineModule, flag, long, person, text } from '../records/module.ts'

/**
 * Who may see an article and how confidential it is are two separate choices, and nothing here
 * ties one to the other. employee_id holds the author, not a reader.
 */
export default defineModule({
  table: 'crewden_knowledge_base',
  noun: 'article',
  icon: LibraryBig,
  hint: 'How things are done here.',
  right: 'shared',
  people: ['employee_id'],
  messages: { added: 'Article created', refused: 'Failed to create' },
  fields: [
    text('article_title', { required: true }),
    person('employee_id', { label: 'Author', required: true }),
    choice('article_type', 'article guide faq video'),
    choice('category', 'general hr it finance facilities'),
    choice('difficulty_level', 'beginner intermediate advanced'),
    choice('visibility', 'all_employees hr'),
    choice('confidentiality_level', 'internal public confidential'),
    long('summary'),
    long('content'),
    flag('compliance_required', { label: 'Required by law' }),
    flag('acknowledgment_required', { label: 'Must be acknowledged' }),
    long('notes'),
  ],
})
