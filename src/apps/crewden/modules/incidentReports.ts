/*
 * Describes written accident reports, which go from reported to closed with an investigation in
 * between that may be skipped. No step leads out of closed.
 */
import { FileWarning } from 'lucide-react'
import { choice, day, defineModule, flag, long, person, text, time } from '../records/module.ts'

/**
 * employee_id carries the label "Reported by", so the linked person is the one who reports, and an
 * injured person is described in text. The incident date is required and has no starting value, so
 * it must be entered on purpose.
 */
export default defineModule({
  table: 'crewden_incident_reports',
  noun: 'incident report',
  icon: FileWarning,
  hint: 'A written account of an accident.',
  right: 'cases',
  people: ['employee_id'],
  messages: { added: 'Incident report created', refused: 'Failed to create report' },
  fields: [
    text('title', { required: true }),
    text('report_number', { label: 'Number', form: false }),
    person('employee_id', { label: 'Reported by', required: true }),
    long('description', { required: true }),
    day('incident_date', { required: true }),
    time('incident_time'),
    choice('incident_type', 'accident injury near_miss theft damage'),
    choice('severity', 'minor moderate major critical'),
    text('location_building', { label: 'Building' }),
    text('location_area', { label: 'Area' }),
    long('immediate_actions'),
    long('injuries_description', { label: 'Injuries' }),
    flag('medical_treatment_required', { label: 'Needed a doctor' }),
    long('notes'),
  ],
  statuses: {
    reported: {},
    investigating: { verb: 'Investigate', from: ['reported'] },
    closed: { verb: 'Close', from: ['reported', 'investigating'] },
  },
})
