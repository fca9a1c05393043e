/*
 * Declares succession plans as plain data: a position, how badly a vacancy would hurt, and who
 * could step in.
 */
import { Crown } from 'lucide-react'
import { choice, decimal, defineModule, long, money, text } from '../records/module.ts'

/**
 * Holder, successors and mentor are free text, not person fields, which matches the empty people
 * list. Each initial choice has to be one of the words in the string beside it, as 'high' is in
 * criticality, so change the two together.
 */
export default defineModule({
  table: 'crewden_succession_plans',
  noun: 'succession plan',
  icon: Crown,
  hint: 'Who could take over from whom. Only HR reads it.',
  right: 'hr',
  people: [],
  messages: { added: 'Succession plan created', refused: 'Failed to create plan' },
  fields: [
    text('position_title', { required: true }),
    choice('plan_type', 'replacement development emergency'),
    choice('criticality', 'low medium high critical', { initial: 'high' }),
    choice('risk_of_vacancy', 'low medium high', { initial: 'medium' }),
    choice('vacancy_impact', 'minor significant severe', { initial: 'significant' }),
    choice('readiness', 'developing ready_soon ready_now'),
    text('department'),
    text('current_holder'),
    decimal('current_holder_tenure_years', { label: 'Years in the job' }),
    text('successor_name'),
    text('successor_current_role'),
    text('mentor_assigned'),
    text('interim_successor'),
    money('training_budget', { blank: 0 }),
    long('development_gaps'),
    long('development_plan'),
    long('notes'),
  ],
})
