/** Hands a file to the user. */
export function saveFile(name: string, content: Blob): void {
  const url = URL.createObjectURL(content)
  const link = document.createElement('a')
  link.href = url
  link.download = name
  link.click()
  // A large file is still being fetched from the address when the click returns.
  setTimeout(() => URL.revokeObjectURL(url), 1000)
}

/**
 * Hands over a PDF that is kept as a data address. Only its content is taken: whoever wrote the address could have written one
 * that runs a script, also in a link that downloads.
 */
export function savePdf(name: string, address: string): void {
  const bytes = Uint8Array.from(atob(address.replace(/^.*?,/, '')), (sign) => sign.charCodeAt(0))
  saveFile(name, new Blob([bytes], { type: 'application/pdf' }))
}
