/*
 * Describes assessments of a person's workplace, from the kind of workstation to the complaints
 * and the risk found.
 */
import { Accessibility } from 'lucide-react'
import { choice, defineModule, long, person, text, whole } from '../records/module.ts'

/**
 * Only the person is required, so an assessment can be opened before any finding is known. The
 * request number is kept off the form. The desk is plain text, not a link to a desk booking.
 */
export default defineModule({
  table: 'crewden_ergonomics',
  noun: 'ergonomics assessment',
  icon: Accessibility,
  hint: 'Whether a workplace fits the person.',
  right: 'cases',
  people: ['employee_id'],
  messages: { added: 'Ergonomics assessment created', refused: 'Failed to create' },
  fields: [
    person('employee_id', { required: true }),
    text('request_number', { label: 'Number', form: false }),
    choice('workstation_type', 'standard_desk standing_desk home_office laboratory'),
    choice('assessment_type', 'initial follow_up complaint'),
    choice('assessment_method', 'in_person remote self'),
    choice('primary_concern', 'general back neck wrists eyes'),
    choice('risk_category', 'low medium high'),
    whole('pain_level'),
    text('pain_location'),
    long('symptoms_description'),
    text('employee_location', { label: 'Location' }),
    text('building'),
    text('floor'),
    text('desk_id', { label: 'Desk' }),
    long('notes'),
  ],
})
