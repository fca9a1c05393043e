/*
 * Describes planned emergency exercises, with their kind, scope, place and coordinator.
 */
import { Flame } from 'lucide-react'
import { choice, day, defineModule, long, text, whole } from '../records/module.ts'

/**
 * Scheduled and surprise are kinds of drill, not stages of progress, and the module has no
 * statuses. The date is optional, so a drill can be noted before its day is set.
 */
export default defineModule({
  table: 'crewden_emergency_drills',
  noun: 'drill',
  icon: Flame,
  hint: 'Practice for an emergency.',
  right: 'shared',
  people: [],
  messages: { added: 'Drill scheduled', refused: 'Failed to add' },
  fields: [
    text('drill_name', { required: true }),
    day('scheduled_date'),
    choice('drill_type', 'fire earthquake evacuation lockdown medical'),
    choice('drill_category', 'scheduled surprise'),
    choice('severity_level', 'low moderate high', { initial: 'moderate' }),
    choice('drill_scope', 'building floor site company'),
    whole('participants_expected', { label: 'Expected people', blank: 0 }),
    text('location'),
    text('coordinator_name'),
    long('notes'),
  ],
})
