import { readCsv } from '#lib/csv.ts'
import { isEmail } from '#lib/email.ts'

export interface ContactImportRow {
  name: string
  email: string
  /** These are there only where the file has such a column. */
  phone?: string
  company?: string
  title?: string
  tags?: string[]
  valid: boolean
  error?: string
}

const headers = {
  name: ['name', 'full name', 'contact name'],
  email: ['email', 'email address', 'e-mail'],
  phone: [
    'phone',
    'phone number',
    'mobile',
    'telephone',
    'telefon',
    'telefonnummer',
    'mobil',
    'handy',
  ],
  company: ['company', 'organization', 'company name', 'firma', 'unternehmen', 'organisation'],
  title: ['title', 'job title', 'role', 'position', 'funktion'],
  tags: ['tags', 'labels', 'groups', 'gruppen'],
}

function readLines(text: string): string[][] {
  // Tags are parted by semicolons, so only the header tells what parts the columns.
  const header = text.trim().split(/\r?\n/, 1)[0] ?? ''
  const mark = header.includes(',') ? ',' : /[;\t]/.exec(header)?.[0]
  return readCsv(text.trim(), mark ?? ',').filter((row) => row.some((cell) => cell.trim()))
}

/** The columns of a file that a contact has no place for, as the file names them. */
export function unusedColumns(text: string): string[] {
  const known = new Set(Object.values(headers).flat())
  const [titles = []] = readLines(text)
  return titles
    .map((title) => title.trim())
    .filter((title) => title && !known.has(title.toLowerCase()))
}

/** Reads contacts from a file whose columns may have any common name. What can't be used says why. */
export function parseContactsCsv(text: string): ContactImportRow[] {
  const [titles = [], ...rows] = readLines(text)
  if (rows.length === 0) return []
  const names = titles.map((title) => title.trim().toLowerCase())
  const columnOf = (field: keyof typeof headers) =>
    names.findIndex((name) => headers[field].includes(name))
  const [name, email] = [columnOf('name'), columnOf('email')]
  if (name < 0 || email < 0) {
    const error = "CSV must have 'name' and 'email' columns"
    return [{ name: '', email: '', valid: false, error }]
  }

  return rows.map((row) => {
    const cell = (column: number) => row[column]?.trim() ?? ''
    const optional = (['phone', 'company', 'title'] as const).flatMap((field) => {
      const column = columnOf(field)
      return column < 0 ? [] : [[field, cell(column)]]
    })
    const tags = cell(columnOf('tags'))
      .split(';')
      .map((tag) => tag.trim())
      .filter(Boolean)
    const error = !cell(name) ? 'Missing name' : !isEmail(cell(email)) ? 'Invalid email' : undefined
    return {
      name: cell(name),
      email: cell(email),
      ...Object.fromEntries(optional),
      ...(tags.length > 0 && { tags }),
      valid: !error,
      ...(error && { error }),
    }
  })
}
