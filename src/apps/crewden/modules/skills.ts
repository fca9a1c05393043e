/*
 * Declares what people can do and how far they want to get. Levels are the numbers 1 to 5; the
 * card turns them into words through levels, and hasGap decides whether the target shows and
 * whether the edge is coloured.
 */
import { Sparkles } from 'lucide-react'
import type { Row } from '#core/data/client.ts'
import { choice, decimal, defineModule, flag, long, person, text } from '../records/module.ts'

/**
 * Level 1 is at index 0, so the lookups subtract one. The order must match the choices '1 2 3 4 5'
 * below.
 */
const levels = ['Beginner', 'Basic', 'Skilled', 'Advanced', 'Expert']

/**
 * No target means no gap, and neither does a target that is reached: 3 with target 4 has one, 4
 * with target 4 has none.
 */
const hasGap = (row: Row<'crewden_skills'>) =>
  row.target_level !== null && row.proficiency_level < row.target_level

export default defineModule({
  table: 'crewden_skills',
  noun: 'skill',
  icon: Sparkles,
  hint: 'What people can do, and what they want to learn.',
  right: 'own',
  people: ['employee_id'],
  messages: { added: 'Skill added', refused: 'Failed to add skill' },
  fields: [
    text('skill_name', { required: true }),
    person('employee_id', { required: true }),
    choice('category', 'technical language leadership communication creative analytical other'),
    choice('proficiency_level', '1 2 3 4 5', { initial: '3', label: 'Level' }),
    decimal('years_experience', { blank: 0 }),
    flag('is_primary', { label: 'Primary skill' }),
    choice('target_level', '1 2 3 4 5', { initial: '' }),
    long('notes'),
  ],
  card: {
    title: ({ skill_name }) => skill_name,
    marks: ({ is_primary, verified_at }) => [
      is_primary && { text: 'PRIMARY', tone: 'primary' },
      verified_at && { text: '✓ Verified', tone: 'success' },
    ],
    under: ({ employee_id, years_experience }, { who }) => [
      who(employee_id),
      `${years_experience}y exp`,
    ],
    badges: ['category'],
    scores: ({ proficiency_level }) => [['Level', proficiency_level]],
    // Level 3 with target 4 gives 'Skilled' and '→ Target: Advanced'. The ?? 0 only satisfies the
    // type checker, as hasGap has already ruled out null.
    facts: (row) => [
      levels[row.proficiency_level - 1],
      hasGap(row) && {
        text: `→ Target: ${levels[(row.target_level ?? 0) - 1]}`,
        tone: 'destructive',
      },
    ],
    edge: (row) => hasGap(row) && 'destructive',
  },
})
