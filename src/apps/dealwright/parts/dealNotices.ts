import type { NoticeSource } from '#core/frame/notices/useNotices.ts'

/** What a person has to hear of: answers, mentions, deals that are theirs now. */
export const dealNotices: NoticeSource<'dealwright_notifications'> = {
  table: 'dealwright_notifications',
  tell: ({ type, message, deal_id }) => ({
    message,
    severity: type === 'failed' ? 'warning' : 'info',
    place: deal_id,
  }),
  canSnooze: true,
  canDismiss: true,
}
