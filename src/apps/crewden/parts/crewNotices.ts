import type { NoticeSource } from '#core/frame/notices/useNotices.ts'

/** What a person should know: decided, about to end. */
export const crewNotices: NoticeSource<'crewden_notifications'> = {
  table: 'crewden_notifications',
  tell: ({ detail, place }) => ({ message: detail, place }),
}
