import type { SourceOptions } from '#lib/localisation/readSource.ts'
import type { ParsedFile, Translations } from '#lib/localisation/sourceFile.ts'
import type { Unit } from '#lib/localisation/units.ts'

/** What is done with files beside the page, which stays usable meanwhile. */
export interface FileWork {
  /** What a file holds, before anything is done with it. */
  look: { file: File; options?: SourceOptions }
  read: { file: File; options?: SourceOptions; languages: readonly string[] }
  write: {
    file: Blob
    name: string
    options?: SourceOptions
    translations: Translations
    language: string
  }
}

export interface FileLook {
  count: number
  sourceLanguage?: string
  targetLanguage?: string
  /** Of a table with several languages. */
  languages?: string[]
  hasTranslations: boolean
  texts: { source_text: string; target_text?: string }[]
  /** The first hundred texts, by which an earlier version is known. */
  sources: string[]
  /** Of a table. */
  columns?: string[]
}

export interface FileAnswers {
  look: FileLook
  read: Pick<ParsedFile, 'metadata' | 'file_type' | 'source_language'> & {
    units: Unit[]
    segmentCount: number
  }
  write: Blob
}

export function workOnFile<Name extends keyof FileWork>(
  name: Name,
  asked: FileWork[Name],
): Promise<FileAnswers[Name]> {
  const worker = new Worker(new URL('./files.worker.ts', import.meta.url), { type: 'module' })
  return new Promise<FileAnswers[Name]>((resolve, reject) => {
    worker.onmessage = ({ data }) => {
      if ('failure' in data) reject(new Error(data.failure))
      else resolve(data.answer)
    }
    worker.onerror = () =>
      reject(new Error('The file could not be read. It may be too large for this computer.'))
    worker.postMessage({ name, asked })
  }).finally(() => worker.terminate())
}
