import { expect, it } from 'vitest'
import { classifyAttachment } from './attachmentKinds.ts'

it.each([
  [null, 'Lease.PDF', 'pdf'],
  [null, 'scan.JPEG', 'image'],
  [null, 'papers.tar.gz', 'archive'],
  [null, 'README', 'other'],
  [null, 'csv', 'spreadsheet'],
  ['application/pdf', 'lease.docx', 'pdf'],
  ['application/octet-stream', 'lease.docx', 'word'],
])('knows a file of type %s called %s as %s', (type, name, kind) => {
  expect(classifyAttachment(type, name)).toBe(kind)
})
