/*
 * Declares business trips and their approval. A submitted trip is either approved or rejected, and
 * only an approved one can be completed, so rejected and completed are both ends of the path.
 */
import { Plane } from 'lucide-react'
import { choice, day, defineModule, flag, long, money, person, text } from '../records/module.ts'

/**
 * The budget and the advance are money fields with a blank of 0, so leaving them out stands for
 * nothing asked. The hotel flag starts switched on, while those for an advance and a visa name no
 * initial value.
 */
export default defineModule({
  table: 'crewden_travel_requests',
  noun: 'trip',
  icon: Plane,
  hint: 'Business trips, asked for and approved.',
  right: 'asked',
  people: ['employee_id'],
  messages: { added: 'Travel request created', refused: 'Failed to create travel request' },
  fields: [
    text('purpose', { required: true }),
    person('employee_id', { required: true }),
    choice('trip_type', 'domestic international'),
    text('destination', { required: true }),
    day('departure_date', { required: true }),
    day('return_date', { required: true }),
    choice('transport_mode', 'flight train car bus other'),
    flag('accommodation_required', { label: 'Needs a hotel', initial: true }),
    text('hotel_preference'),
    money('estimated_budget', { blank: 0 }),
    flag('advance_required', { label: 'Needs an advance' }),
    money('advance_amount', { blank: 0 }),
    flag('visa_required', { label: 'Needs a visa' }),
    text('emergency_contact'),
    long('notes'),
  ],
  statuses: {
    submitted: {},
    approved: { verb: 'Approve', from: ['submitted'] },
    rejected: { verb: 'Reject', from: ['submitted'] },
    completed: { verb: 'Complete', from: ['approved'] },
  },
})
