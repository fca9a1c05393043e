/** Hands a text to the user as a file. */
export function downloadText(name: string, text: string, type = 'text/csv'): void {
  const link = document.createElement('a')
  const url = URL.createObjectURL(new Blob([text], { type: `${type};charset=utf-8` }))
  link.href = url
  link.download = name
  link.click()
  URL.revokeObjectURL(url)
}
