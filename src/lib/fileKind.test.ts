import { expect, it } from 'vitest'
import { filePreviewKind, fileTypeIcon } from './fileKind.ts'

const large = 30_000_000

it.each([
  ['Plan.PDF', null, large, 'pdf', 'document'],
  ['scan', 'IMAGE/PNG', 1, 'image', 'image'],
  ['minutes.docx', null, undefined, 'docx', 'document'],
  ['minutes.docx', null, large, 'none', 'document'],
  ['holders', 'text/csv', 1, 'spreadsheet', 'file'],
  ['notes.txt', 'text/plain', large, 'none', 'document'],
  ['main.ts', null, 1, 'text', 'code'],
  ['zip', null, 1, 'none', 'archive'],
  [null, null, 1, 'none', 'file'],
])('shows %j of type %j and size %j as %s with the icon %s', (name, type, size, kind, icon) => {
  expect(filePreviewKind(name, type, size)).toBe(kind)
  expect(fileTypeIcon(name, type)).toBe(icon)
})
