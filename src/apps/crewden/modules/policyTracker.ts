/*
 * Declares the list that follows policies by version, audience and review day; the texts
 * themselves are in policies.ts. Only the name is required, and no person belongs to a row,
 * although published_by may name one.
 */
import { ListTodo } from 'lucide-react'
import { localToday } from '#lib/day.ts'
import { choice, day, defineModule, flag, long, person, text, whole } from '../records/module.ts'

/**
 * Initial values are given as text and blanks in the field's own type, hence '14' beside 14. The
 * version starts at '1.0' but has an empty blank. localToday is passed uncalled, so the day is not
 * fixed when the module loads.
 */
export default defineModule({
  table: 'crewden_policy_tracker',
  noun: 'tracked policy',
  plural: 'tracked policies',
  icon: ListTodo,
  hint: 'Which policy holds in which version, and when it is looked at again.',
  right: 'shared',
  people: [],
  messages: { added: 'Policy created', refused: 'Failed to create policy' },
  fields: [
    text('policy_name', { required: true }),
    text('policy_version', { label: 'Version', initial: '1.0', blank: '' }),
    choice('policy_type', 'company legal safety security'),
    choice('target_audience', 'all department management'),
    choice('reminder_frequency', 'weekly monthly never'),
    person('published_by'),
    day('effective_date', { initial: localToday }),
    day('review_date'),
    whole('grace_period_days', { label: 'Days to comply', initial: '14', blank: 14 }),
    text('document_url', { label: 'Address of the document' }),
    long('description'),
    flag('is_mandatory', { label: 'Mandatory', initial: true }),
    flag('requires_quiz', { label: 'With a quiz' }),
    long('notes'),
  ],
})
