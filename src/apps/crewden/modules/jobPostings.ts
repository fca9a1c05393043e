/*
 * Describes open positions, which can go back and forth between open and closed.
 */
import { BriefcaseBusiness } from 'lucide-react'
import { choice, defineModule, department, long, text } from '../records/module.ts'

/**
 * Each status names the other in from, so no posting reaches a dead end. The department is held
 * through its own field type, not as text.
 */
export default defineModule({
  table: 'crewden_job_postings',
  noun: 'job posting',
  icon: BriefcaseBusiness,
  hint: 'Open positions, for everyone here to see.',
  right: 'shared',
  people: [],
  messages: { added: 'Job posting created', refused: 'Failed to create job posting' },
  fields: [
    text('title', { required: true }),
    department('department_id', { label: 'Department' }),
    choice('employment_type', 'full_time part_time contract intern freelance'),
    text('location'),
    long('description'),
  ],
  statuses: {
    open: { verb: 'Reopen', from: ['closed'] },
    closed: { verb: 'Close', from: ['open'] },
  },
})
