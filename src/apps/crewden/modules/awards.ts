/*
 * Describes the honours given to people and the card that shows them. The day and money helpers
 * define fields at the top, while the card receives formatters of the same names.
 */
import { Trophy } from 'lucide-react'
import { localToday } from '#lib/day.ts'
import { choice, day, defineModule, flag, long, money, person, text } from '../records/module.ts'

/**
 * localToday is passed without being called, so the date isn't fixed at the moment the module
 * loads.
 */
export default defineModule({
  table: 'crewden_awards',
  noun: 'award',
  icon: Trophy,
  hint: 'What people were honoured for.',
  right: 'held',
  people: ['employee_id'],
  messages: { added: 'Award added', refused: 'Failed to add award' },
  fields: [
    text('award_name', { required: true }),
    person('employee_id', { required: true }),
    choice('award_type', 'recognition performance innovation service_anniversary team other'),
    long('description'),
    day('awarded_date', { initial: localToday, isKept: true }),
    text('awarded_by'),
    money('monetary_value', { blank: 0 }),
    flag('is_public', { label: 'Everyone may see it', initial: true }),
    text('ceremony_name', { label: 'Ceremony' }),
    choice('badge_emoji', '🏆 🥇 ⭐ 🎖️ 🚀 💡 ❤️ 🎉', { label: 'Badge' }),
  ],
  card: {
    title: ({ award_name, badge_emoji }) => `${badge_emoji} ${award_name}`,
    under: ({ employee_id, awarded_by }, { who }) => [
      who(employee_id),
      awarded_by && `by ${awarded_by}`,
    ],
    badges: ['award_type'],
    text: 'description',
    // A value of 0 counts as no prize money and is left out. An award worth 50 shows the amount
    // between the date and the ceremony.
    facts: ({ awarded_date, monetary_value, ceremony_name }, { day, money }) => [
      day(awarded_date),
      monetary_value > 0 && money(monetary_value),
      ceremony_name && `🎪 ${ceremony_name}`,
    ],
  },
})
