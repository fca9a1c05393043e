import { callFunction } from '#core/data/functions.ts'
import { isObject, readList } from '#lib/read.ts'
import type { RichDocument } from '#lib/richText/document.ts'

/** The text of a Word file, with what could not be taken over. */
export async function readWordFile(
  file: File,
): Promise<{ content: RichDocument; warnings: string[] }> {
  const form = new FormData()
  form.append('file', file)
  const answer = await callFunction('scrivana-import', form)
  const read: unknown = typeof answer === 'string' ? JSON.parse(answer) : answer
  if (!isObject(read) || read.error || !isObject(read.content)) {
    throw new Error(
      String(isObject(read) && read.error ? read.error : 'The answer has no document.'),
    )
  }
  return {
    content: read.content as unknown as RichDocument,
    warnings: readList(read.warnings).map(String),
  }
}
