/*
 * Links one employee to one course.
 */
import { UserCheck } from 'lucide-react'
import { course, defineModule, person } from '../records/module.ts'

/**
 * Both links are required, because an enrolment has no other content and would mean nothing with
 * either side empty.
 */
export default defineModule({
  table: 'crewden_training_enrollments',
  noun: 'enrolment',
  icon: UserCheck,
  hint: 'Who takes part in which course.',
  right: 'own',
  people: ['employee_id'],
  messages: { added: 'Employee enrolled', refused: 'Failed to enroll' },
  fields: [
    course('course_id', { label: 'Course', required: true, isKept: true }),
    person('employee_id', { required: true }),
  ],
})
