import { toast } from '#core/ui/toast.tsx'
import { readCsv } from '#lib/csv.ts'
import { isEmail, normalizeEmail } from '#lib/email.ts'

export interface BulkRecipient {
  id: string
  name: string
  email: string
  status: 'pending' | 'sent' | 'failed'
  /** By the column's name in lower case; they fill the fields of the same label. */
  customFields?: Record<string, string>
  error?: string
}

export const SAMPLE_RECIPIENT_CSV = [
  'Name,Email,Company,Role',
  'Ada Marsh,ada.marsh@example.com,"Marsh, Hill & Co.",Partner',
  'Tom Reed,tom.reed@example.com,Reed Instruments,Engineer',
].join('\n')

const nameColumns = ['name', 'full name', 'fullname', 'recipient']
const emailColumns = ['email', 'email address', 'e-mail']

interface RecipientList {
  recipients: BulkRecipient[]
  /** The rows that nobody can be reached by, as they stand in the file. */
  left: string[]
}

/** The recipients in a file with a header line. Without the two columns that it needs, it says so. */
export function readRecipients(text: string): RecipientList {
  const [header, ...rows] = readCsv(text.trim()).map((row) => row.map((cell) => cell.trim()))
  const list: RecipientList = { recipients: [], left: [] }
  if (!header || rows.length === 0) return list
  const columns = header.map((name) => name.toLowerCase())
  const nameAt = columns.findIndex((column) => nameColumns.includes(column))
  const emailAt = columns.findIndex((column) => emailColumns.includes(column))
  if (nameAt < 0 || emailAt < 0) {
    toast.error("CSV must have 'Name' and 'Email' columns")
    return list
  }
  for (const [i, row] of rows.entries()) {
    const name = row[nameAt] ?? ''
    const email = row[emailAt] ?? ''
    if (!name || !isEmail(email)) {
      list.left.push(row.filter(Boolean).join(', '))
      continue
    }
    const custom = columns.flatMap((column, at) => {
      const value = row[at]
      return at !== nameAt && at !== emailAt && column && value ? [[column, value] as const] : []
    })
    list.recipients.push({
      id: `csv-${i + 1}-${Date.now()}`,
      name,
      email,
      status: 'pending',
      ...(custom.length > 0 && { customFields: Object.fromEntries(custom) }),
    })
  }
  return list
}

/** Whoever is in a newer list was corrected there: their earlier rows go. */
export function addRecipients(
  before: readonly BulkRecipient[],
  added: readonly BulkRecipient[],
): BulkRecipient[] {
  const newer = new Set(added.map(({ email }) => normalizeEmail(email)))
  return [...before.filter(({ email }) => !newer.has(normalizeEmail(email))), ...added]
}

export const parseRecipientCsv = (text: string): BulkRecipient[] => readRecipients(text).recipients
