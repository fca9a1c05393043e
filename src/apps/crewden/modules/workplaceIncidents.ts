/*
 * Describes injuries and near misses as plain data: the columns with their labels, and the steps
 * from report to closure. The statuses form a one-way path whose buttons follow from each `from`
 * list.
 */
import { Siren } from 'lucide-react'
import { choice, day, defineModule, flag, long, person, text, time } from '../records/module.ts'

/**
 * A reported incident may be closed at once or after `investigating`, and no status names `closed`
 * in its `from`, so closing is the end. `people` holds the reporter, while the injured person is
 * free text: narrowing ModulePage to one person gives the incidents they reported, not those in
 * which they were hurt.
 */
export default defineModule({
  table: 'crewden_workplace_incidents',
  noun: 'workplace incident',
  icon: Siren,
  hint: 'Injuries at work, with what the authorities ask for.',
  right: 'cases',
  people: ['employee_id'],
  messages: { added: 'Incident reported', refused: 'Failed to create' },
  fields: [
    text('incident_title', { required: true }),
    text('incident_number', { label: 'Number', form: false }),
    person('employee_id', { label: 'Reported by', required: true }),
    day('date_occurred', { label: 'When', required: true }),
    time('time_occurred', { label: 'At what time' }),
    choice('incident_type', 'near_miss injury illness property_damage'),
    choice('severity', 'minor moderate major critical'),
    choice('category', 'safety health security environment'),
    choice('injury_type', 'none cut burn fracture strain other'),
    text('injured_person_name', { label: 'Who was injured' }),
    text('injury_body_part', { label: 'Where on the body' }),
    text('location'),
    text('building'),
    text('area'),
    long('incident_description'),
    flag('first_aid_given', { label: 'First aid was given' }),
    flag('medical_treatment_required', { label: 'Needed a doctor' }),
    long('notes'),
  ],
  statuses: {
    reported: {},
    investigating: { verb: 'Investigate', from: ['reported'] },
    closed: { verb: 'Close', from: ['reported', 'investigating'] },
  },
})
