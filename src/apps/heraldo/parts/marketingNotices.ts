import type { NoticeSource } from '#core/frame/notices/useNotices.ts'

/** Where notices lead that are about no campaign. */
const places: [kind: RegExp, place: string][] = [
  [/^automation/, 'automations'],
  [/threshold$/, 'alerts'],
  [/subscriber/, 'audiences'],
]

/** What the app has to tell a person: sent, failed, to be reviewed. */
export const marketingNotices: NoticeSource<'heraldo_notifications'> = {
  table: 'heraldo_notifications',
  tell: ({ kind, detail, campaign_id }) => ({
    message: detail,
    severity: /fail|error|threshold|drop/.test(kind) ? 'warning' : 'info',
    place: campaign_id ? `campaign/${campaign_id}` : places.find(([one]) => one.test(kind))?.[1],
  }),
  marks: () => ({ read_at: new Date().toISOString() }),
}
