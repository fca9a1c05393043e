/*
 * Describes the standing and temporary groups that decide or advise, with their officers, size,
 * budget and term.
 */
import { UsersRound } from 'lucide-react'
import {
  choice,
  day,
  defineModule,
  flag,
  long,
  money,
  person,
  text,
  whole,
} from '../records/module.ts'

/**
 * The chair, the vice chair and the secretary are three separate optional links to people, so a
 * committee can be recorded before its posts are filled. The people list stays empty even so. Only
 * the name is required.
 */
export default defineModule({
  table: 'crewden_committees',
  noun: 'committee',
  icon: UsersRound,
  hint: 'Who decides or advises together.',
  right: 'shared',
  people: [],
  messages: { added: 'Committee created', refused: 'Failed to create committee' },
  fields: [
    text('name', { required: true }),
    choice('committee_type', 'standing temporary advisory works_council'),
    choice('meeting_frequency', 'monthly weekly biweekly quarterly'),
    person('chair_id'),
    person('vice_chair_id'),
    person('secretary_id'),
    whole('max_members'),
    money('budget_allocated', { label: 'Budget', blank: 0 }),
    whole('term_length_months', { label: 'Term in months' }),
    day('formation_date', { label: 'Founded' }),
    long('purpose'),
    flag('is_mandatory', { label: 'Required by law' }),
    flag('requires_management_rep', { label: 'With somebody of the management' }),
    flag('requires_employee_rep', { label: 'With somebody of the staff' }),
    long('notes'),
  ],
})
