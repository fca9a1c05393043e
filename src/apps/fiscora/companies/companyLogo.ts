const mostBytes = 5 * 1024 * 1024

/** Why a file can't be a company's logo, or nothing. */
export function logoMistake({ type, size }: Pick<File, 'type' | 'size'>): string | undefined {
  if (!type.startsWith('image/')) return 'Please choose an image file'
  if (size > mostBytes) return 'Logo must be 5 MB or smaller'
}

/** Where a logo is kept. Each upload has a name of its own, so that no cache shows the one before. */
export function logoKey(companyId: string, fileName: string, time = Date.now()) {
  const dot = fileName.lastIndexOf('.')
  const extension = dot < 0 ? 'png' : fileName.slice(dot + 1).toLowerCase()
  return `companies/${companyId}/logo-${time}.${extension}` as const
}
