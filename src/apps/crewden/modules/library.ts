/*
 * Describes books and courses to borrow as a flat list of fields, with copy counts and a loan
 * period.
 */
import { BookOpen } from 'lucide-react'
import { choice, defineModule, flag, long, text, whole } from '../records/module.ts'

/**
 * Both resource_title and title are required. The total starts at 1 and the loan period at 14
 * days, and leaving either blank gives the same number. available_copies has no starting value and
 * is marked for 'change'.
 */
export default defineModule({
  table: 'crewden_library_resources',
  noun: 'library item',
  icon: BookOpen,
  hint: 'Books and courses that people can borrow.',
  right: 'shared',
  people: [],
  messages: { added: 'Library resource added', refused: 'Failed to create' },
  fields: [
    text('resource_title', { required: true }),
    text('title', { label: 'Full title', required: true }),
    text('author'),
    text('publisher'),
    text('isbn', { label: 'ISBN' }),
    choice('resource_type', 'book ebook magazine video course'),
    choice('category', 'professional technical leisure language'),
    choice('format', 'hardcover paperback digital audio'),
    whole('total_copies', { label: 'Copies', initial: '1', blank: 1 }),
    whole('available_copies', { label: 'At hand', blank: 1, form: 'change' }),
    whole('loan_period_days', { label: 'Days to read it', initial: '14', blank: 14 }),
    flag('is_digital', { label: 'Digital' }),
    long('notes'),
  ],
})
