/*
 * Describes handbooks as a flat list of fields with no status steps and no card of its own.
 */
import { BookMarked } from 'lucide-react'
import { choice, defineModule, flag, long, text } from '../records/module.ts'

/**
 * Both flags start as true, so a new handbook is mandatory and must be acknowledged unless someone
 * turns that off. The author is plain text, which is why people is empty.
 */
export default defineModule({
  table: 'crewden_employee_handbooks',
  noun: 'handbook',
  icon: BookMarked,
  hint: 'Collections of rules for whoever starts here.',
  right: 'shared',
  people: [],
  messages: { added: 'Handbook created', refused: 'Failed to create' },
  fields: [
    text('handbook_title', { required: true }),
    choice('handbook_type', 'general safety benefits onboarding'),
    choice('handbook_category', 'company department site'),
    choice('audience', 'all_employees managers contractors'),
    choice('classification', 'internal public confidential'),
    text('author'),
    long('summary'),
    flag('is_mandatory', { label: 'Mandatory', initial: true }),
    flag('requires_acknowledgment', { label: 'Must be acknowledged', initial: true }),
    long('notes'),
  ],
})
