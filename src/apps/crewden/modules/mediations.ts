/*
 * Describes mediation cases between two people, from filing to a settlement or a failure. A case
 * can be settled before mediation begins, but it can fail only once it is in mediation.
 */
import { Handshake } from 'lucide-react'
import { localToday } from '#lib/day.ts'
import { choice, day, defineModule, long, person, text } from '../records/module.ts'

/**
 * The person who complains is the one linked to an employee record. The respondent, the mediator
 * and the HR representative are plain text, so people names employee_id alone. The filing date
 * starts at today, taken from a function so that it isn't fixed at load.
 */
export default defineModule({
  table: 'crewden_grievance_mediations',
  noun: 'mediation',
  icon: Handshake,
  hint: 'Two people and someone who helps them to agree.',
  right: 'cases',
  people: ['employee_id'],
  messages: { added: 'Mediation case created', refused: 'Failed to create mediation case' },
  fields: [
    text('title', { required: true }),
    person('employee_id', { label: 'Who complains', required: true }),
    day('date_filed', { initial: localToday }),
    choice('mediation_type', 'formal informal'),
    choice('category', 'interpersonal workload discrimination policy'),
    choice('mediator_type', 'internal external'),
    choice('severity', 'low medium high', { initial: 'medium' }),
    choice('urgency', 'low normal high', { initial: 'normal' }),
    choice('mediation_format', 'in_person online written'),
    choice('confidentiality_level', 'confidential restricted'),
    text('respondent_name'),
    text('respondent_department'),
    text('mediator_name'),
    text('hr_representative', { label: 'HR representative' }),
    long('description'),
    long('notes'),
  ],
  statuses: {
    open: {},
    in_mediation: { verb: 'Begin', from: ['open'] },
    settled: { verb: 'Settled', from: ['open', 'in_mediation'] },
    failed: { verb: 'Failed', from: ['in_mediation'] },
  },
})
