/*
 * Describes the records of what people want added, improved, replaced or removed at the workplace,
 * as one object handed to defineModule. The field helpers set out the inputs, and the statuses map
 * sets out which step may follow which.
 */
import { Lightbulb } from 'lucide-react'
import { choice, defineModule, flag, long, person, text } from '../records/module.ts'

/**
 * A request starts as submitted and can be approved or rejected from there. Completing names
 * approved as its single source, so a rejected request has no way on, and neither has a completed
 * one.
 */
export default defineModule({
  table: 'crewden_amenity_requests',
  noun: 'amenity request',
  icon: Lightbulb,
  hint: 'What people miss here.',
  right: 'asked',
  people: ['employee_id'],
  messages: { added: 'Request submitted', refused: 'Failed to create' },
  fields: [
    text('request_title', { required: true }),
    text('request_number', { label: 'Number', form: false }),
    person('employee_id', { required: true }),
    choice('request_type', 'new_amenity improvement replacement removal'),
    choice('category', 'facilities food fitness parking technology'),
    choice('priority', 'low medium high', { initial: 'medium' }),
    choice('urgency', 'low normal high', { initial: 'normal' }),
    long('request_description'),
    text('requester_location', { label: 'Location' }),
    text('requester_building', { label: 'Building' }),
    text('requester_floor', { label: 'Floor' }),
    text('affected_area'),
    long('desired_outcome'),
    flag('health_safety_concern', { label: 'Concerns health or safety' }),
    flag('ada_compliance_related', { label: 'Concerns accessibility' }),
    long('notes'),
  ],
  statuses: {
    submitted: {},
    approved: { verb: 'Approve', from: ['submitted'] },
    rejected: { verb: 'Reject', from: ['submitted'] },
    completed: { verb: 'Complete', from: ['approved'] },
  },
})
