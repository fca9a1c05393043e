/*
 * Describes meal plans and the company's share of their cost, as a flat list of fields with no
 * status steps.
 */
import { Utensils } from 'lucide-react'
import { choice, defineModule, flag, long, money, text, time, whole } from '../records/module.ts'

/**
 * The company's share starts at 100 percent, and a blank also becomes 100, so a plan without a
 * share has to say 0 outright. Drinks start as included and dessert doesn't.
 */
export default defineModule({
  table: 'crewden_meal_plans',
  noun: 'meal plan',
  icon: Utensils,
  hint: 'What there is to eat, and what the company pays of it.',
  right: 'shared',
  people: [],
  messages: { added: 'Meal plan created', refused: 'Failed to create' },
  fields: [
    text('plan_name', { required: true }),
    choice('plan_type', 'daily_lunch breakfast snacks catering'),
    choice('meal_category', 'regular vegetarian vegan halal kosher'),
    choice('delivery_method', 'catered cafeteria delivered voucher'),
    choice('portion_size', 'standard small large'),
    money('cost_per_meal'),
    whole('company_subsidy_percent', {
      label: 'Paid by the company, %',
      initial: '100',
      blank: 100,
    }),
    time('delivery_time'),
    text('provider_name'),
    flag('organic'),
    flag('beverages_included', { label: 'With drinks', initial: true }),
    flag('dessert_included', { label: 'With dessert' }),
    long('notes'),
  ],
})
