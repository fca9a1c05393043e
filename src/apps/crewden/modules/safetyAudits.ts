/*
 * Declares the register of safety audits: what was inspected, where, by whom and against which
 * standards. The auditor is plain text and not a person field, so people stays empty.
 */
import { HardHat } from 'lucide-react'
import { localToday } from '#lib/day.ts'
import { choice, day, defineModule, long, tags, text } from '../records/module.ts'

/**
 * localToday is passed as a function, so the day is not fixed when the module loads. Priority
 * starts at medium, not at the first choice.
 */
export default defineModule({
  table: 'crewden_workplace_safety_audits',
  noun: 'safety audit',
  icon: HardHat,
  hint: 'Whether the rules of safety are kept.',
  right: 'shared',
  people: [],
  messages: { added: 'Safety audit created', refused: 'Failed to create audit' },
  fields: [
    text('title', { required: true }),
    choice('audit_type', 'general fire electrical chemical ergonomic'),
    choice('priority', 'low medium high', { initial: 'medium' }),
    choice('risk_level', 'low medium high'),
    day('audit_date', { initial: localToday }),
    text('auditor_name'),
    text('department'),
    text('location'),
    text('area_inspected'),
    tags('compliance_standards'),
    long('description'),
    long('notes'),
  ],
})
