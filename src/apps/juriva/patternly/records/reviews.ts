/*
 * Asks colleagues to approve a template, records what they decide, and reads what was asked about
 * one template or waits for one person. Changes go through database functions and not through
 * plain table writes, so the rules on who may approve what are applied there. Both queries and all
 * three changes name the approvals and the templates as their tables, because a decision touches
 * the two together.
 */
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { plural } from '#lib/text.ts'

export type TemplateApproval = Row<'patternly_template_approvals'>

export interface WaitingReview extends TemplateApproval {
  template: Pick<
    Row<'patternly_templates'>,
    'id' | 'title' | 'summary' | 'revision' | 'version' | 'workspace_id'
  >
}

/** Everybody who was asked about a template, the latest first. */
export const reviewsOf = (templateId: string) =>
  tableQuery<TemplateApproval[]>({
    key: ['patternly-approvals', 'of', templateId],
    tables: ['patternly_template_approvals', 'patternly_templates'],
    // Newest first, so beyond 200 requests the oldest are left out. The id settles the order of
    // requests made at the same moment.
    read: async () =>
      dataOf(
        await supabase
          .from('patternly_template_approvals')
          .select()
          .eq('template_id', templateId)
          .order('created_at', { ascending: false })
          .order('id')
          .limit(200),
      ) ?? [],
  })

/** What waits for this person in a workspace. */
export const waitingReviews = (workspaceId: string | undefined, userId: string | undefined) =>
  tableQuery<WaitingReview[]>({
    key: ['patternly-approvals', 'waiting', workspaceId ?? null, userId ?? null],
    tables: ['patternly_template_approvals', 'patternly_templates'],
    enabled: Boolean(workspaceId && userId),
    // The inner join makes the workspace filter drop the approval itself. With a plain embed, a
    // request from another workspace would still come back, with null as its template. Here the
    // oldest come first, so beyond 200 the newest are left out.
    read: async () =>
      dataOf(
        await supabase
          .from('patternly_template_approvals')
          .select(
            '*, template:patternly_templates!inner(id, title, summary, revision, version, workspace_id)',
          )
          .match({ approver_id: userId, status: 'pending' })
          .eq('template.workspace_id', workspaceId ?? '')
          .order('created_at')
          .order('id')
          .limit(200),
      ) ?? [],
  })

const changes = ['patternly_template_approvals', 'patternly_templates', 'history'] as const

export const requestReview = (templateId: string, reviewerIds: string[], note: string) =>
  write({
    run: () =>
      callDatabase('ask_patternly_review', {
        p_template_id: templateId,
        p_reviewer_ids: reviewerIds,
        p_note: note,
      }),
    changes: [...changes, 'patternly_template_versions'],
    // The version is what the database function returns: 2 when a review is first asked for on a
    // new template.
    success: (version) =>
      `Review requested (v${version}, ${plural(reviewerIds.length, 'reviewer')})`,
    failure: 'Failed to request review',
  })

export type ReviewDecision = 'approved' | 'rejected' | 'changes_requested'

interface Decided {
  id: string
  decision: ReviewDecision
  note: string
  /** Of the text that the reviewer has seen. */
  revision: number
}

/**
 * The revision goes along so that nobody decides on a text they haven't seen: the database refuses
 * one that is out of date. The message is looked up by the decision, so a new kind of decision
 * needs an entry there too.
 */
export const decideReview = ({ id, decision, note, revision }: Decided) =>
  write({
    run: () =>
      callDatabase('decide_approval', {
        p_table: 'patternly_template_approvals',
        p_id: id,
        p_status: decision,
        p_revision: revision,
        p_comments: note,
      }),
    changes,
    success: {
      approved: 'Template approved',
      rejected: 'Template rejected',
      changes_requested: 'Changes asked for',
    }[decision],
    failure: 'Failed to record decision',
  })

/**
 * Takes the id of the template, whereas decideReview takes the id of a single approval.
 */
export const withdrawReview = (templateId: string) =>
  write({
    run: () =>
      callDatabase('withdraw_approval', {
        p_table: 'patternly_template_approvals',
        p_record_id: templateId,
      }),
    changes,
    success: 'Review request withdrawn',
    failure: 'Failed to withdraw',
  })
