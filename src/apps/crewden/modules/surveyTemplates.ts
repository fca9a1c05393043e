/*
 * Declares templates for recurring surveys: whom they ask, how often, how they are scored and how
 * long people have to answer.
 */
import { ClipboardList } from 'lucide-react'
import { choice, defineModule, flag, long, text, whole } from '../records/module.ts'

/**
 * Minutes and days to answer hold their default as text in initial and as a number in blank, '15'
 * beside 15 and '14' beside 14; keep each pair equal. Anonymity starts switched on, while
 * is_mandatory names no initial value.
 */
export default defineModule({
  table: 'crewden_survey_templates',
  noun: 'survey template',
  icon: ClipboardList,
  hint: 'Surveys that come again.',
  right: 'hr',
  people: [],
  messages: { added: 'Survey template created', refused: 'Failed to create template' },
  fields: [
    text('template_name', { required: true }),
    choice('survey_type', 'engagement satisfaction pulse exit'),
    choice('category', 'employee manager candidate'),
    choice('target_audience', 'all_employees department new_hires'),
    choice('frequency', 'quarterly monthly annual once'),
    choice('scoring_method', 'likert_5 likert_7 nps yes_no'),
    whole('estimated_duration_minutes', { label: 'Minutes', initial: '15', blank: 15 }),
    whole('deadline_days', { label: 'Days to answer', initial: '14', blank: 14 }),
    flag('is_anonymous', { label: 'Anonymous', initial: true }),
    flag('is_mandatory', { label: 'Mandatory' }),
    long('template_description'),
    long('notes'),
  ],
})
