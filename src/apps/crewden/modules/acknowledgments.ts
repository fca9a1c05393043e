/*
 * Describes, as data, which policy has to be confirmed, by whom and until when. A record is about
 * the policy as a whole: it names no person and holds the number of people required instead of
 * their answers.
 */
import { FileCheck } from 'lucide-react'
import { choice, day, decimal, defineModule, flag, long, text, whole } from '../records/module.ts'

/**
 * With no people and the right 'shared', colleagues can read it as well. There are no statuses to
 * go through. The score has 80 both as its initial and as its blank value.
 */
export default defineModule({
  table: 'crewden_policy_acknowledgments',
  noun: 'acknowledgment',
  icon: FileCheck,
  hint: 'Until when people have to confirm that they know a policy.',
  right: 'shared',
  people: [],
  messages: { added: 'Policy acknowledgment created', refused: 'Failed to create policy' },
  fields: [
    text('policy_name', { required: true }),
    text('policy_version', { label: 'Version', initial: '1.0', blank: '' }),
    choice('policy_type', 'general safety security legal'),
    choice('applies_to', 'all_employees department management'),
    choice('reminder_frequency', 'weekly monthly never'),
    choice('review_cycle', 'annual semiannual once'),
    day('deadline'),
    whole('total_required', { label: 'How many people', blank: 0 }),
    decimal('quiz_min_score', { label: 'Score to pass', initial: '80', blank: 80 }),
    text('department'),
    text('regulatory_reference'),
    text('penalty_for_non_compliance'),
    text('escalation_contact'),
    flag('requires_quiz', { label: 'With a quiz' }),
    flag('requires_signature', { label: 'To be signed', initial: true }),
    flag('requires_manager_approval', { label: 'Managers approve' }),
    flag('compliance_required', { label: 'Required by law', initial: true }),
    long('notes'),
  ],
})
