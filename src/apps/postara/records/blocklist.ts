import { defineRecords } from '#core/data/records.ts'

/** Whose new mail goes to the trash. */
export const blocklist = defineRecords({
  table: 'postara_blocklist',
  key: 'postara-blocklist',
  scope: 'account_id',
  order: [['created_at', 'desc']],
})
