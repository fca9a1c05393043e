export const attachmentKinds = {
  pdf: { label: 'PDF' },
  word: { label: 'Document' },
  spreadsheet: { label: 'Spreadsheet' },
  image: { label: 'Picture' },
  archive: { label: 'Archive' },
  other: { label: 'Other' },
}

export type AttachmentKind = keyof typeof attachmentKinds

const office = 'application/vnd.openxmlformats-officedocument'
const byType: Record<string, AttachmentKind> = {
  'application/pdf': 'pdf',
  'application/msword': 'word',
  [`${office}.wordprocessingml.document`]: 'word',
  'application/rtf': 'word',
  'application/vnd.ms-excel': 'spreadsheet',
  [`${office}.spreadsheetml.sheet`]: 'spreadsheet',
  'text/csv': 'spreadsheet',
  'image/png': 'image',
  'image/jpeg': 'image',
  'image/gif': 'image',
  'image/webp': 'image',
  'image/svg+xml': 'image',
  'application/zip': 'archive',
  'application/gzip': 'archive',
}

export const extensions: Record<Exclude<AttachmentKind, 'other'>, readonly string[]> = {
  pdf: ['pdf'],
  word: ['doc', 'docx', 'rtf', 'odt'],
  spreadsheet: ['xls', 'xlsx', 'csv', 'ods'],
  image: ['png', 'jpg', 'jpeg', 'gif', 'webp', 'svg', 'bmp'],
  archive: ['zip', 'rar', 'gz', 'tar', '7z'],
}

/** What kind of file an attachment is: by its type where that is known, else by its ending. */
export function classifyAttachment(type: string | null, name: string): AttachmentKind {
  const known = type && byType[type.toLowerCase()]
  if (known) return known
  const ending = name.slice(name.lastIndexOf('.') + 1).toLowerCase()
  const found = Object.entries(extensions).find(([, endings]) => endings.includes(ending))
  return (found?.[0] as AttachmentKind | undefined) ?? 'other'
}
