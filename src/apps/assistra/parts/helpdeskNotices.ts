import type { NoticeSource } from '#core/frame/notices/useNotices.ts'

/** What a person has to hear of, which the database writes. A press opens the ticket. */
export const helpdeskNotices: NoticeSource<'assistra_notifications'> = {
  table: 'assistra_notifications',
  tell: ({ type, body, link }) => ({
    message: body,
    severity: type === 'failed' || type === 'deadline_missed' ? 'warning' : 'info',
    place: link,
  }),
  canDismiss: true,
}
