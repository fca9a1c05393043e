import { requireModestDocx } from '#lib/requireModestDocx.ts'

/** 10 MB: what the functions that read documents take. */
export const mostBytes = 10 * 1024 * 1024

/** The bytes of a file in Base64, as the browser writes them. */
export const toBase64 = (file: File) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result).split(',')[1] ?? '')
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(file)
  })

/** A file's type, or the one that its name tells. */
export const typeOf = ({ type, name }: File) =>
  type || (/\.pdf$/i.test(name) ? 'application/pdf' : 'image/jpeg')

export const documentFileKinds = '.pdf,.docx,.txt,.md,.png,.jpg,.jpeg,.webp'

type Shape = 'docx' | 'text' | 'file'

export function shapeOf({ name, type }: File): Shape {
  if (/\.docx$/i.test(name) || type.includes('wordprocessingml')) return 'docx'
  if (/\.(txt|md|text)$/i.test(name) || type.startsWith('text/')) return 'text'
  return 'file'
}

/** What the functions that read documents are sent: the text where the page can read it, else the bytes. */
export async function documentBody(file: File) {
  const shape = shapeOf(file)
  const about = { fileName: file.name, mimeType: typeOf(file) }
  if (shape === 'file') return { ...about, shape, fileBase64: await toBase64(file) }
  if (shape === 'text') {
    const text = await file.text()
    if (!text.trim()) throw new Error(`${file.name} is empty.`)
    return { ...about, shape, text }
  }
  const document = await file.arrayBuffer()
  try {
    requireModestDocx(new Uint8Array(document))
  } catch (cause) {
    throw new Error(`${file.name} is too large to be read.`, { cause })
  }
  const { default: mammoth } = await import('mammoth')
  const { value: text } = await mammoth
    .extractRawText({ arrayBuffer: document })
    .catch(() => ({ value: '' }))
  if (!text.trim()) throw new Error(`Could not read text from ${file.name}.`)
  return { ...about, shape, text }
}
