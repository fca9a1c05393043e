/*
 * Declares the programs by which the company rewards people, with their budget, their prize and
 * the rules for taking part. Only the name is required, and no person is attached.
 */
import { Medal } from 'lucide-react'
import { choice, defineModule, flag, long, money, text, whole } from '../records/module.ts'

/**
 * The rest of the budget is its own field, marked for the change form only; nothing here works it
 * out from budget_total. Both have 0 as their blank, while monetary_value has none.
 */
export default defineModule({
  table: 'crewden_reward_programs',
  noun: 'reward program',
  icon: Medal,
  hint: 'How the company says thank you.',
  right: 'shared',
  people: [],
  messages: { added: 'Reward program created', refused: 'Failed to create program' },
  fields: [
    text('program_name', { required: true }),
    choice('program_type', 'points cash voucher time_off'),
    choice('category', 'general performance service innovation'),
    choice('frequency', 'ongoing monthly quarterly annual'),
    money('budget_total', { label: 'Budget', blank: 0 }),
    money('budget_remaining', { label: 'Left of it', blank: 0, form: 'change' }),
    money('monetary_value'),
    whole('points_per_reward', { blank: 0 }),
    text('sponsor_name'),
    text('reward_item'),
    long('description'),
    flag('nomination_required', { label: 'Needs a nomination' }),
    flag('approval_required', { label: 'Needs approval' }),
    flag('is_public', { label: 'Public', initial: true }),
    long('notes'),
  ],
})
