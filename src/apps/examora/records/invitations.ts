/*
 * Lists the invitations of a workspace, and sends, repeats or revokes them through database
 * functions. The rows leave out the token that opens a quiz, in the type as well as in the columns
 * asked for; `copyLink` fetches it for one invitation at a time. The three calls that alter
 * invitations share one list of changed tables, since messages and assessments are touched along
 * with them.
 */
import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { publicLink } from '#core/data/pageSettings.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { copyText } from '#core/ui/copyText.ts'
import { plural } from '#lib/text.ts'

/** Without its token: whoever has that answers in the candidate's name. */
export type AssessmentInvitation = Omit<Row<'examora_invitations'>, 'token'>

/**
 * The columns are spelled out to keep the token out of the browser's lists. A new column has to be
 * added here by hand, or its value is missing although the type has it.
 */
export const invitations = defineRecords({
  table: 'examora_invitations',
  key: 'examora-invitations',
  scope: 'workspace_id',
  columns: [
    'id',
    'workspace_id',
    'assessment_id',
    'candidate_id',
    'candidate_name',
    'candidate_email',
    'assessment_title',
    'called',
    'status',
    'is_active',
    'sent_at',
    'expires_at',
    'opened_at',
    'started_at',
    'completed_at',
    'ends_at',
    'extra_minutes',
    'ended_by',
    'device',
    'seen_at',
    'score',
    'passed',
    'risk_level',
    'risk_status',
    'risk_note',
    'risk_judged_by',
    'risk_judged_at',
    'created_by',
    'created_at',
  ],
  order: [['created_at', 'desc']],
})

const changes = ['examora_invitations', 'examora_messages', 'examora_assessments'] as const

interface Invited {
  assessmentId: string
  candidateIds: readonly string[]
  expiresAt: string | null
  subject?: string
  body?: string
  /** Also those who have taken it, and know its questions. */
  again?: boolean
}

export const createInvitations = (asked: Invited) =>
  write({
    // The list is copied because the argument has to be a mutable array. A null expiry becomes
    // undefined, which leaves the argument out of the request.
    run: () =>
      callDatabase('examora_invite', {
        p_assessment_id: asked.assessmentId,
        p_candidate_ids: [...asked.candidateIds],
        p_expires_at: asked.expiresAt ?? undefined,
        p_subject: asked.subject,
        p_body: asked.body,
        p_again: asked.again,
      }),
    changes,
    success: (count) => {
      // Of 10 people asked with 7 invitations created, `left` is 3 and the message ends with "3
      // people had one already, or took the test." When everybody got one, that sentence is
      // dropped.
      const left = asked.candidateIds.length - count
      const others =
        left > 0 ? ` ${plural(left, 'person', 'people')} had one already, or took the test.` : ''
      return `${plural(count, 'invitation')} created.${others}`
    },
    failure: 'Failed to send invitation',
  })

export const revokeInvitation = (id: string) =>
  write({
    run: () => callDatabase('examora_revoke_invitation', { p_id: id }),
    changes,
    success: 'Invitation revoked',
    failure: 'Failed to revoke',
  })

export const resendInvitation = (id: string, letter: { subject: string; body: string }) =>
  write({
    run: () =>
      callDatabase('examora_resend_invitation', {
        p_id: id,
        p_subject: letter.subject,
        p_body: letter.body,
      }),
    changes,
    success: 'The invitation goes out again',
    failure: 'Failed to resend',
  })

/** Only whoever invited can copy the link. */
export async function copyLink(id: string): Promise<void> {
  // Nothing is altered, hence no changed tables. The link can only be built once the token is
  // here, so copying waits for it.
  const token = await write({
    run: () => callDatabase('own_outside_link', { p_kind: 'quiz', p_id: id }),
    changes: [],
  })
  await copyText(publicLink(`/quiz/${token}`), 'Link copied')
}
