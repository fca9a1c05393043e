/*
 * Describes regular inspections as a flat list of fields, with no status steps and no card of its
 * own.
 */
import { SearchCheck } from 'lucide-react'
import { localToday } from '#lib/day.ts'
import { choice, day, defineModule, long, person, text, whole } from '../records/module.ts'

/**
 * The two inspectors are person fields, yet people stays empty, so the module names neither of
 * them as the person a row belongs to. The inspection date starts at today, while the next one has
 * no starting value.
 */
export default defineModule({
  table: 'crewden_inspections',
  noun: 'inspection',
  icon: SearchCheck,
  hint: 'Regular looks at places and machines. A whole system is looked at in an audit.',
  right: 'shared',
  people: [],
  messages: { added: 'Inspection created', refused: 'Failed to create inspection' },
  fields: [
    text('title', { required: true }),
    choice('inspection_type', 'routine safety fire health equipment'),
    choice('frequency', 'monthly weekly quarterly annual'),
    choice('risk_level', 'low medium high'),
    person('inspector_id'),
    person('co_inspector_id'),
    whole('checklist_items', { blank: 0 }),
    day('inspection_date', { initial: localToday }),
    day('next_inspection_date'),
    text('location'),
    text('regulatory_body'),
    long('description'),
    long('notes'),
  ],
})
