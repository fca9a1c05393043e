/** How a file's content can be shown; "none" is only downloaded. */
export type PreviewKind =
  'pdf' | 'image' | 'video' | 'audio' | 'docx' | 'spreadsheet' | 'text' | 'none'

export type FileIcon =
  'image' | 'video' | 'audio' | 'archive' | 'spreadsheet' | 'code' | 'document' | 'file'

const list = (names: string) => names.split(' ')

const images = list('jpg jpeg png gif webp svg avif bmp')
const videos = list('mp4 webm mov m4v ogv')
const sounds = list('mp3 wav ogg oga flac m4a aac opus')
const sheets = list('xlsx xls xlsm csv')
const texts = list(
  'txt md markdown log json xml yml yaml ini toml tsv css html js jsx ts tsx py rb go rs java c h cpp sh sql',
)

/** Converting a larger document or workbook would hold up the page. */
const mostDocumentBytes = 20 * 1024 * 1024
const mostTextBytes = 1024 * 1024

const word = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'
const workbooks = [
  'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  'application/vnd.ms-excel',
  'text/csv',
]

export function filePreviewKind(
  name: string | null | undefined,
  mimeType: string | null | undefined,
  size?: number | null,
): PreviewKind {
  const extension = /\.([^.]*)$/.exec(name ?? '')?.[1]?.toLowerCase() ?? ''
  const type = (mimeType ?? '').toLowerCase()
  const upTo = (most: number, kind: PreviewKind) => ((size ?? 0) > most ? 'none' : kind)
  if (extension === 'pdf' || type === 'application/pdf') return 'pdf'
  if (images.includes(extension) || type.startsWith('image/')) return 'image'
  if (videos.includes(extension) || type.startsWith('video/')) return 'video'
  if (sounds.includes(extension) || type.startsWith('audio/')) return 'audio'
  if (extension === 'docx' || type === word) return upTo(mostDocumentBytes, 'docx')
  if (sheets.includes(extension) || workbooks.includes(type)) {
    return upTo(mostDocumentBytes, 'spreadsheet')
  }
  if (texts.includes(extension) || type.startsWith('text/')) return upTo(mostTextBytes, 'text')
  return 'none'
}

const icons: [icon: FileIcon, extensions: string[], type?: string][] = [
  ['image', images, 'image/'],
  ['video', list('mp4 webm mov avi mkv'), 'video/'],
  ['audio', list('mp3 wav ogg flac m4a'), 'audio/'],
  ['archive', list('zip rar 7z tar gz')],
  ['spreadsheet', list('xls xlsx csv numbers')],
  ['code', list('js ts tsx jsx py rb go rs java json html css sh')],
  ['document', list('pdf doc docx txt md rtf pages')],
]

export function fileTypeIcon(
  name: string | null | undefined,
  mimeType?: string | null | undefined,
): FileIcon {
  const extension = (name ?? '').toLowerCase().split('.').at(-1) ?? ''
  const type = (mimeType ?? '').toLowerCase()
  const found = icons.find(
    ([, extensions, start]) => (start && type.startsWith(start)) || extensions.includes(extension),
  )
  return found?.[0] ?? 'file'
}
