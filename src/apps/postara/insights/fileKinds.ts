/*
 * Sorts attachments into kinds, each with an icon and a color. attachmentKind takes the first
 * entry whose test fits, so the order of the list decides where several would, and the catch-all
 * has to stay last.
 */
import {
  Archive,
  AudioLines,
  File,
  FileText,
  Image,
  type LucideIcon,
  Sheet,
  Video,
} from 'lucide-react'

export type FileKind =
  'images' | 'documents' | 'spreadsheets' | 'video' | 'audio' | 'archives' | 'other'

export const fileKinds: readonly {
  kind: FileKind
  icon: LucideIcon
  color: string
  fits: (type: string, extension: string) => boolean
}[] = [
  {
    kind: 'images',
    icon: Image,
    color: '#db2777',
    fits: (type, end) =>
      type.startsWith('image/') || /^(png|jpe?g|gif|webp|svg|heic|bmp)$/.test(end),
  },
  {
    kind: 'documents',
    icon: FileText,
    color: '#2563eb',
    // The type is searched for parts, the extension must match as a whole. Only the text form of
    // OpenDocument is named, so that its spreadsheets go on to the next entry.
    fits: (type, end) =>
      /pdf|word|powerpoint|presentation|opendocument\.text|rtf|text\/plain/.test(type) ||
      /^(pdf|docx?|pptx?|odt|odp|rtf|txt|md|pages|key)$/.test(end),
  },
  {
    kind: 'spreadsheets',
    icon: Sheet,
    color: '#059669',
    fits: (type, end) =>
      /excel|spreadsheet|csv/.test(type) || /^(xlsx?|csv|ods|numbers)$/.test(end),
  },
  { kind: 'video', icon: Video, color: '#9333ea', fits: (type) => type.startsWith('video/') },
  { kind: 'audio', icon: AudioLines, color: '#d97706', fits: (type) => type.startsWith('audio/') },
  {
    kind: 'archives',
    icon: Archive,
    color: '#ea580c',
    fits: (type, end) =>
      /zip|compressed|x-tar|x-7z/.test(type) || /^(zip|rar|7z|gz|tar)$/.test(end),
  },
  { kind: 'other', icon: File, color: '#64748b', fits: () => true },
]

/** What kind of file it is, by its type and name. */
export const attachmentKind = (contentType: string, filename: string) => {
  // "Report.PDF" gives "pdf". A name without a dot is taken whole, so "notes" gives "notes", which
  // fits no listed extension.
  const extension = filename.split('.').at(-1)?.toLowerCase() ?? ''
  return fileKinds.find(({ fits }) => fits(contentType.toLowerCase(), extension))!
}
