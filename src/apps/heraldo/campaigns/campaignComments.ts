/*
 * Binds the shared comment functions to the comments table, with campaign_id naming the subject.
 */
import { defineComments, readComment } from '#core/talk/comments.ts'

export const { useComments: useCampaignComments } = defineComments({
  table: 'heraldo_comments',
  key: 'heraldo-comments',
  about: 'campaign_id',
  read: readComment,
  write: (body, parent_id) => ({ body, parent_id }),
})
