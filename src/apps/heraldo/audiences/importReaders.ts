/*
 * Turns the records of a file into rows for the database and writes them in parts under one job.
 * prepareReaders sorts out invalid and repeated addresses before anything is written.
 * importReaders then sends the parts one after another, as the later ones need the job id that an
 * earlier one returned, and ends the job with the figures for what was left out.
 */
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { counted } from '#core/ui/notation.ts'
import { isEmail } from '#lib/email.ts'
import type { TableField } from '#lib/tables/fields.ts'
import type { TableRecord } from '#lib/tables/records.ts'
import { readTags } from '#lib/tagText.ts'

/**
 * These keys are also the headers that readersFile writes, custom fields apart, so a new column
 * there needs its field here.
 */
export const readerFields = [
  { key: 'email', label: 'Email', required: 'column', headers: ['E-mail address', 'Mail'] },
  { key: 'first_name', label: 'First name', headers: ['First', 'fname', 'Prénom', 'Vorname'] },
  {
    key: 'last_name',
    label: 'Last name',
    headers: ['Last', 'lname', 'Surname', 'Nom', 'Nachname'],
  },
  { key: 'phone', label: 'Phone', headers: ['Mobile', 'Telephone', 'Tel', 'Cell'] },
  {
    key: 'tags',
    label: 'Tags',
    headers: ['Tag', 'Label', 'Labels', 'Group'],
    help: 'Parted by commas.',
  },
  { key: 'subscribed_at', label: 'Subscribed on', kind: 'moment', headers: ['Signed up'] },
  { key: 'lifecycle_stage', label: 'Lifecycle stage' },
  { key: 'engagement_score', label: 'Engagement score', kind: 'number' },
  {
    key: 'stopped_at',
    label: 'Gets no mail since',
    kind: 'moment',
    headers: ['Unsubscribed at', 'Unsubscribed on'],
    help: 'Whoever left elsewhere gets no mail here.',
  },
  { key: 'stopped_because', label: 'Gets no mail because' },
] as const satisfies TableField[]

export type ImportMode = 'skip' | 'merge' | 'overwrite'

const own = ['first_name', 'last_name', 'phone'] as const
/** What a file of ours says of their time elsewhere. */
const past = [
  'subscribed_at',
  'lifecycle_stage',
  'engagement_score',
  'stopped_at',
  'stopped_because',
] as const
/**
 * Marks a custom field among the values: "custom.city" is stored under "city".
 */
const customField = 'custom.'

interface PreparedRow {
  email: string
  tags: string[]
  custom_fields: Record<string, string | number>
  first_name?: string
  last_name?: string
  phone?: string
  subscribed_at?: string
  lifecycle_stage?: string
  engagement_score?: string
  stopped_at?: string
  stopped_because?: string
}

/** The rows that can be imported, each address once, and how many can't. */
export function prepareReaders(
  records: readonly { values: object }[],
  furtherTags: readonly string[] = [],
) {
  const seen = new Set<string>()
  const rows: PreparedRow[] = []
  let invalid = 0
  let doubled = 0
  const columns = new Set<string>()
  for (const record of records) {
    const values = record.values as Record<string, string | number | null>
    const text = (key: string) => String(values[key] ?? '').trim()
    const email = text('email').toLowerCase()
    // Checked before the search for repeats, so a bad address that comes twice counts as invalid
    // twice and not as doubled.
    if (!isEmail(email)) {
      invalid += 1
      continue
    }
    // The first record of an address wins; nothing from a later one is merged into it.
    if (seen.has(email)) {
      doubled += 1
      continue
    }
    seen.add(email)
    // The Set drops repeats and keeps the order: "vip; beta,vip" with the further tag spring gives
    // vip, beta, spring.
    const row: PreparedRow = {
      email,
      tags: [...new Set([...readTags(text('tags')), ...furtherTags])],
      custom_fields: {},
    }
    if (row.tags.length) columns.add('tags')
    for (const key of own) {
      row[key] = text(key)
      // A column that is empty throughout wasn't chosen, and blanks nothing.
      if (row[key]) columns.add(key)
    }
    // Unlike the keys above, an empty one is left off the row here, and these names are not added
    // to the columns.
    for (const key of past) if (text(key)) row[key] = text(key)
    for (const [key, value] of Object.entries(values)) {
      // Compared with null and the empty string rather than by truthiness, so that a 0 is kept.
      if (key.startsWith(customField) && value !== null && value !== '') {
        row.custom_fields[key.slice(customField.length)] = value
      }
    }
    rows.push(row)
  }
  return { rows, columns: [...columns], invalid, doubled }
}

/** The first rows without a valid address, as their import lists them. */
const unreadable = (records: readonly TableRecord<TableField>[]) =>
  records
    .filter(({ values }) => !isEmail((values.email ?? '').trim().toLowerCase()))
    .slice(0, 50)
    .map(({ row, values }) => ({
      row,
      message: values.email ? `“${values.email}” is no email address` : 'No email address',
    }))

/** As many as the database writes without keeping others waiting. */
const atOnce = 250

interface ImportChoices {
  workspaceId: string
  fileName: string
  mode: ImportMode
  audienceId?: string
  tags: string[]
  onProgress: (done: number, total: number) => void
  /** Whether automations take them for new readers. */
  startsAutomations?: boolean
}

/** Writes the readers of a file, part after part, into one job whose figures grow with it. */
export function importReaders(
  records: readonly TableRecord<TableField>[],
  {
    workspaceId,
    fileName,
    mode,
    audienceId,
    tags,
    onProgress,
    startsAutomations = false,
  }: ImportChoices,
) {
  const { rows, columns, invalid, doubled } = prepareReaders(records, tags)
  return write({
    run: async () => {
      let job: string | undefined
      let imported = 0
      // 600 rows go out as 250, 250 and 100. Progress is reported before each part, here as 0, 250
      // and 500, so it doesn't reach the total.
      for (let from = 0; from < rows.length; from += atOnce) {
        onProgress(from, rows.length)
        // The first call has no job id and takes up the one it gets back. The total counts all
        // records of the file, the invalid and doubled ones too.
        const [part] = await callDatabase('heraldo_import_rows', {
          p_workspace_id: workspaceId,
          p_job_id: job,
          p_job: {
            name: fileName,
            file_name: fileName,
            total_rows: records.length,
            tag_imports: tags,
            starts_automations: startsAutomations,
          },
          p_columns: columns,
          p_mode: mode,
          p_rows: rows.slice(from, from + atOnce) as never,
          p_audience_id: audienceId,
        })
        job = part?.job_id
        imported += part?.imported ?? 0
      }
      // Without a single valid row no part was sent, so there is no job to end.
      if (job) {
        // Invalid records are in both figures: 3 invalid and 2 doubled give 5 skipped and 3
        // errors. The log holds 50 at most, so it can be shorter than the number of errors.
        await callDatabase('heraldo_end_import', {
          p_job_id: job,
          p_skipped: invalid + doubled,
          p_errors: invalid,
          p_error_log: unreadable(records),
        })
      }
      return imported
    },
    changes: ['heraldo_subscribers', 'heraldo_import_jobs', 'heraldo_audiences'],
    // Tells the sum that the database reported for the parts, which can differ from the number of
    // rows sent.
    success: (imported) => `${counted(imported, 'reader')} imported`,
  })
}
