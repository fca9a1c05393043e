/*
 * Reads the approvals of a workspace, newest request first and at most 300, and submits or
 * withdraws a review through database functions.
 */
import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

export const approvals = defineRecords({
  table: 'heraldo_approvals',
  key: 'heraldo-approvals',
  scope: 'workspace_id',
  order: [['requested_at', 'desc']],
  atMost: 300,
})

/** "seen" says how new the text was that the reviewer read, where they did. */
export const decide = (
  id: string,
  status: string,
  comment: string,
  checklist: object[],
  seen?: string,
) =>
  write({
    // Without a seen text p_seen is left out of the call altogether, and an empty string counts as
    // none. Spreading a falsy value adds no key.
    run: () =>
      callDatabase('heraldo_review', {
        p_id: id,
        p_status: status,
        p_comment: comment,
        p_checklist: checklist as never,
        ...(seen && { p_seen: seen }),
      }),
    changes: ['heraldo_approvals'],
    success: 'Review submitted',
  })

export const withdraw = (id: string) =>
  write({
    run: () => callDatabase('heraldo_withdraw_review', { p_id: id }),
    changes: ['heraldo_approvals'],
    success: 'Request taken back',
  })
