/*
 * Declares the catalogue of courses; who is enrolled is not part of a course here.
 */
import { GraduationCap } from 'lucide-react'
import { choice, decimal, defineModule, flag, long, text } from '../records/module.ts'

/**
 * duration_hours is a decimal, so half an hour can be given as 0.5. Its default of one hour stands
 * in both initial and blank.
 */
export default defineModule({
  table: 'crewden_training_courses',
  noun: 'course',
  icon: GraduationCap,
  hint: 'Courses that people can be enrolled in.',
  right: 'shared',
  people: [],
  messages: { added: 'Course created', refused: 'Failed to create course' },
  fields: [
    text('title', { required: true }),
    long('description'),
    choice('category', 'general technical leadership compliance safety onboarding language'),
    decimal('duration_hours', { initial: '1', blank: 1 }),
    choice('format', 'online in_person hybrid self_paced'),
    text('instructor'),
    flag('is_mandatory', { label: 'Mandatory' }),
  ],
})
